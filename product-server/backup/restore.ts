// Fills an empty folder with what a backup holds, and checks each chunk on its way. The database comes last. Until then
// a log stands in its place, beside which no server starts: if the work breaks off, a server would begin anew there,
// without any account.
import { dirname, join } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { ensureFolder, listFolder } from '../../platform/files/folders.ts';
import { flushFolder, renamePatiently, writeAll, writeFileSafely, writing } from '../../platform/files/safe-write.ts';
import { seconds } from '../seconds.ts';
import { DamagedChunk, readChunk } from './chunks.ts';
import { DATABASE, DamagedManifest, type KeptFile, manifestsIn, readManifest } from './manifests.ts';

/**
 * This file tells the server that begins there when the backup was made. The database tells it, too: somebody may take
 * nothing else.
 */
export const RESTORED = 'restored.json';

/** The backup's time in milliseconds, in whole seconds. Gives nothing for a database that never came from a backup. */
export function backupNotedIn(database: DatabaseSync): number | undefined {
  const { application_id: noted } = database.prepare('PRAGMA application_id').get() ?? {};
  // SQLite reads this number with a sign: its time would end in 2038.
  return noted ? (Number(noted) >>> 0) * 1000 : undefined;
}
/** Where the file of a database has that number, by SQLite's format. */
const NOTED_AT = 68;

/** Its message is for whoever started the restoring. */
export class CannotRestore extends Error {}

/** No list leads out of the folder that it fills. */
const isInside = ({ path }: KeptFile) =>
  /^[\w.-]+(?:\/[\w.-]+)*$/.test(path) && path.split('/').every((part) => !/^\.+$/.test(part));

function backupOf(place: string, id: string): ReturnType<typeof readManifest> {
  const all = manifestsIn(place);
  const manifest = all.find((each) => each.id === id);
  if (!manifest) {
    const known = all.map((each) => `\n  ${each.id}  ${each.name}`).join('');
    throw new CannotRestore(`There is no backup ${id}. These are there:${known || ' none'}`);
  }
  const backup = readManifest(manifest);
  if (!backup.files.every(isInside)) throw new CannotRestore('This backup names files outside of the folder.');
  return backup;
}

/** Tells which of people's files are lost, as they are damaged in the backup. */
export function restore(place: string, id: string, target: string): readonly string[] {
  const { files, summary } = backupOf(place, id);
  ensureFolder(target);
  if (listFolder(target).length > 0) throw new CannotRestore(`This folder isn't empty: ${target}`);
  const log = join(target, `${DATABASE}-wal`);
  writeFileSafely(log, 'What belongs here is being restored.');
  writeFileSafely(join(target, RESTORED), JSON.stringify({ backup: seconds(summary.at) * 1000 }));
  const lostFiles: string[] = [];

  function write({ path, blocks }: KeptFile): void {
    const nextFile = join(target, 'next');
    const file = writing.openSync(nextFile, 'w', 0o600);
    try {
      for (const chunk of blocks) {
        writeAll(file, readChunk(place, chunk), writing);
      }
      if (path === DATABASE) {
        const noted = Buffer.alloc(4);
        noted.writeUInt32BE(seconds(summary.at));
        writing.writeSync(file, noted, 0, noted.length, NOTED_AT);
      }
      writing.fsyncSync(file);
    } finally {
      writing.closeSync(file);
    }
    renamePatiently(nextFile, join(target, path));
  }

  const folders = new Set(files.map(({ path }) => dirname(join(target, path))));
  for (const folder of folders) ensureFolder(folder);
  for (const file of files.toSorted((one, other) => Number(one.path === DATABASE) - Number(other.path === DATABASE))) {
    try {
      if (file.path === DATABASE) for (const folder of folders) flushFolder(folder);
      write(file);
    } catch (error) {
      if (!(error instanceof DamagedChunk)) throw error;
      if (file.path === DATABASE) throw new CannotRestore(`The database of this backup is damaged. ${error.message}`);
      lostFiles.push(file.path);
    }
  }
  for (const each of [log, join(target, 'next')]) writing.rmSync(each, { force: true });
  flushFolder(target);
  return lostFiles;
}

/** Takes the order as the server's start gives it: `ID=FOLDER`. Gives the exit code of the process. */
export function restoreAs(folder: string, order: string): number {
  const [id = '', ...rest] = order.split('=');
  const target = rest.join('=');
  try {
    if (!id || !target) throw new CannotRestore('Which backup, and where to? --restore ID=FOLDER');
    const lost = restore(join(folder, 'backups'), id, target);
    console.log(`The backup is restored. Once the server has stopped, put this in the place of its folder: ${target}`);
    if (lost.length === 0) return 0;
    console.error(`These files are missing, as they are damaged in the backup:\n  ${lost.join('\n  ')}`);
  } catch (error) {
    if (!(error instanceof CannotRestore) && !(error instanceof DamagedManifest)) throw error;
    console.error(error.message);
  }
  return 1;
}
