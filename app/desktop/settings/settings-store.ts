// The settings file. One that can't be read is never reset: its owner's pages, layout and sign-in are in it.
import { randomUUID } from 'node:crypto';
import { basename, dirname, join } from 'node:path';
import { copyExclusively } from '../../../platform/files/copy.ts';
import { entryAt, listFolder } from '../../../platform/files/folders.ts';
import { ReadError, readRegularFile } from '../../../platform/files/read-regular.ts';
import { renamePatiently, type Writing, writeFileSafely, writing } from '../../../platform/files/safe-write.ts';
import { writeOver } from '../../../platform/files/write-over.ts';
import { isRecord } from '../../shared/is-record.ts';
import { UserError } from '../../shared/user-error.ts';
import type { SettingsProfile } from './profile-fields.ts';

/** Everybody who reads this file takes the same limit. */
export const SETTINGS_LIMIT = 8 * 1024 * 1024;

export interface SettingsFiles {
  read(path: string, limit: number): Buffer;
  write(path: string, data: string | Uint8Array): void;
  copy(from: string, to: string): void;
  list(folder: string): readonly string[];
}

const realFiles: SettingsFiles = {
  read: readRegularFile,
  write: writeFileSafely,
  copy: copyExclusively,
  list: listFolder,
};

const lastGood = (file: string) => `${file}.last-good`;
const isMissing = (error: unknown) => error instanceof ReadError && error.problem === 'missing';

type Content = { readonly bytes: Buffer; readonly value: Readonly<Record<string, unknown>> };

function load(file: string, files: SettingsFiles): Content {
  const bytes = files.read(file, SETTINGS_LIMIT);
  const value: unknown = JSON.parse(bytes.toString('utf8'));
  if (!isRecord(value)) throw new UserError('Einstellungen sind beschädigt.');
  return { bytes, value };
}

export function readSettings(file: string, files: SettingsFiles = realFiles): Readonly<Record<string, unknown>> {
  let problem: unknown;
  try {
    return load(file, files).value;
  } catch (error) {
    problem = error;
  }
  try {
    return load(lastGood(file), files).value;
  } catch (error) {
    if (isMissing(problem) && isMissing(error)) return {};
    throw new UserError(
      'Die gespeicherten Einstellungen konnten nicht sicher gelesen werden. Tivora hat kein Profil zurückgesetzt. Bitte die eingebaute Profilhilfe verwenden.',
      { cause: problem },
    );
  }
}

export function isReadable(file: string): boolean {
  try {
    readSettings(file);
    return true;
  } catch {
    return false;
  }
}

/** If somebody goes on without settings that nobody can read, new ones begin. Both files stay beside them. */
export function beginAnew(file: string, io: Writing = writing): void {
  if (isReadable(file)) return;
  for (const each of [lastGood(file), file]) {
    if (entryAt(each)) renamePatiently(each, `${each}.unreadable-${randomUUID()}`, io);
  }
}

/**
 * Writes into files that can't be replaced now. Otherwise, the next start would bring back whoever has signed out, and
 * show whoever has hidden. What hides somebody is shorter than its contrary, so it fits in that one's place.
 */
export function keepPrivate(
  file: string,
  isSignedOut: boolean,
  profile: string,
  hides: Partial<SettingsProfile>,
): void {
  for (const each of [file, lastGood(file)]) {
    try {
      if (isSignedOut) writeOver(each, ['accountToken'], '', SETTINGS_LIMIT);
      for (const [name, value] of Object.entries(hides)) writeOver(each, [profile, name], value, SETTINGS_LIMIT);
    } catch {
      // The user learns in any case that nothing could be saved.
    }
  }
}

/** Copies a damaged file, but only once: if it can't be replaced, every save leads here again. */
function keepAside(file: string, files: SettingsFiles): void {
  const aside = `${file}.unreadable-`;
  const content = files.read(file, SETTINGS_LIMIT);
  const isKept = files.list(dirname(file)).some((name) => {
    if (!name.startsWith(basename(aside))) return false;
    try {
      return files.read(join(dirname(file), name), SETTINGS_LIMIT).equals(content);
    } catch {
      return false;
    }
  });
  if (!isKept) files.copy(file, `${aside}${randomUUID()}`);
}

export function write(file: string, value: unknown, files: SettingsFiles = realFiles): void {
  const text = JSON.stringify(value, null, 2);
  if (Buffer.byteLength(text) > SETTINGS_LIMIT) throw new UserError('Die Einstellungen sind zu groß.');
  try {
    files.write(lastGood(file), load(file, files).bytes);
  } catch (error) {
    if (error instanceof ReadError && error.problem !== 'missing') {
      throw new UserError('Einstellungen sind kein sicher lesbarer Datensatz.', { cause: error });
    }
    // A damaged file stays beside the new one, and the last good copy stays as it is.
    const damaged = error instanceof SyntaxError || error instanceof UserError;
    if (damaged) keepAside(file, files);
    else if (!isMissing(error)) throw error;
  }
  files.write(file, text);
}
