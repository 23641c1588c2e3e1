// A picture for a profile is drawn anew before it leaves the device: no place, no time and no camera's name go along.
import { randomUUID } from 'node:crypto';
import type { ShellWindow } from '../../../platform/shell/shell.ts';
import { HEAD_BYTES, mediaTypeOf } from '../../shared/layers/media-type.ts';
import { LONGEST_SIDE } from '../../shared/layers/picture-limits.ts';
import { UserError } from '../../shared/user-error.ts';
import { type FileToSend, fileOfBytes } from './upload-file.ts';

const BYTES = 5_242_880;
const PIXELS = 20_000_000;
const PICTURES = ['image/png', 'image/jpeg', 'image/webp'];

export type ProfileKind = keyof typeof LONGEST_SIDE;
export const isProfileKind = (value: unknown): value is ProfileKind =>
  typeof value === 'string' && Object.hasOwn(LONGEST_SIDE, value);

async function readAll(file: FileToSend, length?: number): Promise<Uint8Array> {
  const parts: Uint8Array[] = [];
  for await (const part of file.read(length)) parts.push(part);
  return Buffer.concat(parts);
}

/** Judges a file by its first bytes and not by its name: only real films stay as they are, and only in posts. */
export async function profileMedium(
  file: FileToSend,
  kind: ProfileKind,
  window: Pick<ShellWindow, 'toPng'>,
): Promise<FileToSend> {
  const type = file.size > 0 ? mediaTypeOf(await readAll(file, Math.min(HEAD_BYTES, file.size))) : undefined;
  if (kind === 'post' && type?.startsWith('video/')) return file;
  if (file.size > BYTES) throw new UserError('Bitte ein Profilbild bis 5 MB wählen.');
  if (!type || !PICTURES.includes(type)) throw new UserError('Bitte JPG, PNG oder WebP wählen.');
  const limits = { type, longest: LONGEST_SIDE[kind], pixels: PIXELS, bytes: BYTES };
  const png = await window.toPng(await readAll(file), limits);
  if (!png) throw new UserError('Bitte ein gültiges Bild bis 20 Megapixel wählen.');
  if (png.length > BYTES) throw new UserError('Das Bild ist zu groß. Bitte ein kleineres Bild wählen.');
  return fileOfBytes(`tivora-profile-${randomUUID()}.png`, png);
}
