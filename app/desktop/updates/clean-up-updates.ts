// What earlier updates left in the profile, and among the downloads.
import { join } from 'node:path';
import { entryAt, namesIn } from '../../../platform/files/folders.ts';
import { removeFile } from '../../../platform/files/long-file.ts';
import { type InstallerNames, installerName, partialName } from './download-file.ts';
import { RECEIPT } from './handoff-attempt.ts';

/** In milliseconds. A worker needs its files for four minutes at most, and for ten more while its installer runs. */
const IN_USE = 3_600_000;
/** In milliseconds. An archive that takes longer than half of that to load has failed already. */
const BEING_SAVED = 600_000;
/** How many receipts are kept: enough to see what happened. */
const RECEIPTS = 20;

const INSTALLER = /^Tivora-Setup-\d+\.\d+\.\d+\.exe(?:\.[0-9a-f]{64}\.part)?$/;
/** Jobs, copies of the worker, receipts that were being written, and cancellations. */
const OF_ATTEMPT = /^(?:job-[0-9a-f-]{36}\.json|native-worker-[0-9a-f-]{36}\.exe|handoff-[0-9a-f-]{36}\.json\..+)$/;

/** An unfinished archive. It lies where the whole one would. */
const ARCHIVE_PART = /^\.tivora-installer-[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}\.part$/;

/** Removes what belongs to hand-overs that are long over. */
export async function cleanUpAttempts(folder: string, now = Date.now()): Promise<void> {
  const files = filesIn(folder);
  const receipts = files.filter(({ name }) => RECEIPT.test(name)).sort((one, other) => other.changedAt - one.changedAt);
  const done = files.filter(({ name, changedAt }) => OF_ATTEMPT.test(name) && now - changedAt > IN_USE);
  await removeAll(folder, [...receipts.slice(RECEIPTS), ...done]);
}

/**
 * Removes all installers but that of the newest release, where it is newer than this app. A file's name tells its
 * version and not its build, so only the feed knows which one is still of use.
 */
export async function cleanUpInstallers(folder: string, newest: InstallerNames | undefined): Promise<void> {
  const useful = newest ? [installerName(newest), partialName(newest)] : [];
  await removeAll(
    folder,
    filesIn(folder, INSTALLER).filter(({ name }) => !useful.includes(name)),
  );
}

/** Removes what an app that was killed left of an installer archive. Another app may be writing one just now. */
export async function cleanUpArchives(downloads: string): Promise<void> {
  const parts = filesIn(downloads, ARCHIVE_PART);
  await removeAll(
    downloads,
    parts.filter(({ changedAt }) => Date.now() - changedAt > BEING_SAVED),
  );
}

interface LeftoverFile {
  readonly name: string;
  readonly changedAt: number;
}

function filesIn(folder: string, named = /./): readonly LeftoverFile[] {
  if (entryAt(folder)?.kind !== 'folder') return [];
  return namesIn(folder).flatMap((name) => {
    const entry = named.test(name) ? entryAt(join(folder, name)) : undefined;
    return entry?.kind === 'file' ? [{ name, changedAt: entry.changedAt }] : [];
  });
}

async function removeAll(folder: string, files: readonly LeftoverFile[]): Promise<void> {
  for (const { name } of files) {
    // Windows doesn't remove a program that still runs.
    await removeFile(join(folder, name)).catch(() => {});
  }
}
