// The files of a download: opened only as the very file that was looked at, and believed only after reading them.
import { type Hash, randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { freeSpace } from '../../../platform/files/folders.ts';
import {
  type FileLook,
  type LongFile,
  type LongFileMode,
  lookAt,
  lookInto,
  makeFolder,
  moveFile,
  openLongFile,
  removeFile,
} from '../../../platform/files/long-file.ts';
import type { Text } from '../../shared/texts/sources.ts';
import { UserError } from '../../shared/user-error.ts';
import type { UpdateItem } from './release-feed.ts';

const BLOCK = 524_288;

export type InstallerNames = Pick<UpdateItem, 'version' | 'sha256'>;
export const installerName = ({ version }: Pick<UpdateItem, 'version'>): string => `Tivora-Setup-${version}.exe`;
/** The file's name until it is proven. It belongs to this very installer, and to no other of the same version. */
export const partialName = (item: InstallerNames): string => `${installerName(item)}.${item.sha256}.part`;

/** The next check would fail alike: the folder can't be used, or the installer isn't what the feed promised. */
export class LastingError extends UserError {
  readonly problem: 'folder' | 'installer';
  constructor(problem: LastingError['problem'], message: Text, options?: ErrorOptions) {
    super(message, options);
    this.problem = problem;
  }
}

/** In bytes, for what the app and its user write: an update that fills the disk would cost them their drafts. */
const RESERVE = 200_000_000;

export function refuseFullDisk(folder: string, missing: number, free = freeSpace(folder)): void {
  if (free >= missing + RESERVE) return;
  throw new LastingError(
    'folder',
    'Für das Update ist zu wenig Speicherplatz frei. Sobald genug Platz ist, lädt Tivora es von selbst.',
  );
}

/** What the system says of a path that is a file, a link to nowhere, or somebody else's folder. */
const NO_FOLDER = ['EACCES', 'EEXIST', 'ENOENT', 'ENOTDIR', 'EPERM'];

/** Makes the folder, and writes a file there as a trial: on Windows nothing else tells whether the app may. */
export async function openUpdateFolder(folder: string): Promise<void> {
  const trial = join(folder, `${randomUUID()}.tmp`);
  try {
    await makeFolder(folder);
    const { file } = await openLongFile(trial, 'create');
    await file.close();
    await removeFile(trial);
  } catch (cause) {
    if (!NO_FOLDER.includes((cause as NodeJS.ErrnoException).code ?? '')) throw cause;
    throw new LastingError(
      'folder',
      'Das Update kann nicht gespeichert werden, weil Tivora den Ordner „updates“ in seinem Profilordner nicht benutzen kann. Bitte lösche oder verschiebe ihn; dann legt Tivora ihn neu an.',
      { cause },
    );
  }
}

/** Nothing when there is no such file. */
export async function downloadStat(path: string): Promise<FileLook | undefined> {
  const look = await lookAt(path);
  if (look && !look.single) throw new UserError('Die Update-Datei ist keine sichere lokale Datei.');
  return look;
}

export const sameDownloadFile = (earlier: FileLook, later: FileLook | undefined): boolean =>
  later?.single === true && later.device === earlier.device && later.inode === earlier.inode;

const fileChangedError = () => new UserError('Die lokale Update-Datei wurde während der Prüfung geändert.');

async function refuseOther(look: FileLook, path: string): Promise<void> {
  if (!sameDownloadFile(look, await lookAt(path))) throw fileChangedError();
}

/** Gives the open file another name: that very file, whatever somebody put in its place meanwhile. */
export async function moveDownloadFile(file: LongFile, from: string, to: string): Promise<void> {
  const look = await lookInto(file);
  await refuseOther(look, from);
  await moveFile(from, to);
  await refuseOther(look, to).catch(async (error) => {
    await removeFile(to);
    throw error;
  });
}

/** Somebody may have put another file there since the earlier look, or may do so while this one opens it. */
export async function openDownloadFile(path: string, earlier: FileLook | undefined, mode: LongFileMode) {
  const { file, look } = await openLongFile(path, mode);
  try {
    if (earlier && !(sameDownloadFile(earlier, look) && earlier.size === look.size)) throw fileChangedError();
    await refuseOther(look, path);
    return file;
  } catch (error) {
    await file.close();
    throw error;
  }
}

/** Feeds the file's first bytes into the hash. */
export async function hashDownload(
  file: LongFile,
  length: number,
  hash: Hash,
  onProgress: (done: number) => void = () => {},
): Promise<void> {
  const block = Buffer.allocUnsafe(Math.min(BLOCK, length));
  for (let done = 0; done < length; ) {
    const { bytesRead } = await file.read(block, 0, Math.min(BLOCK, length - done), done);
    if (bytesRead === 0) throw new UserError('Die vorhandene Update-Datei ist unvollständig.');
    hash.update(block.subarray(0, bytesRead));
    done += bytesRead;
    onProgress(done);
  }
}
