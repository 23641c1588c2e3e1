// What earlier updates left in the profile, and among the downloads.
import { join } from 'node:path';
import { entryAt, listFolder } from '../../../platform/files/folders.ts';
import { removeFile } from '../../../platform/files/long-file.ts';

/** A worker waits four minutes at most, and ten more for its installer. */
const IN_USE = 3_600_000;
/** An archive that takes longer than half of that has failed already. */
const BEING_SAVED = 600_000;
/** Enough to see what happened. */
const RECEIPTS = 20;

const INSTALLER = /^Tivora-Setup-(\d+\.\d+\.\d+)\.exe(?:\.[0-9a-f]{64}\.part)?$/;
const RECEIPT = /^handoff-[0-9a-f-]{36}\.json$/;
/** Jobs, copies of the worker, receipts that were being written, and cancellations. */
const OF_ATTEMPT = /^(?:job-[0-9a-f-]{36}\.json|native-worker-[0-9a-f-]{36}\.exe|handoff-[0-9a-f-]{36}\.json\..+)$/;

/** Beside the archive that it was to become. */
const ARCHIVE_PART = /^\.tivora-installer-[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}\.part$/;

const isNewer = (version: string, than: string) => version.localeCompare(than, 'en', { numeric: true }) > 0;

/** Removes installers up to the installed version, and what belongs to hand-overs that are long over. */
export async function tidyUpdates(folder: string, installed: string, now = Date.now()): Promise<void> {
  const files = filesIn(folder);
  const receipts = files.filter(({ name }) => RECEIPT.test(name)).sort((one, other) => other.changedAt - one.changedAt);
  const done = files.filter(({ name, changedAt }) => {
    const [, version] = INSTALLER.exec(name) ?? [];
    return version ? !isNewer(version, installed) : OF_ATTEMPT.test(name) && now - changedAt > IN_USE;
  });
  await removeAll(folder, [...receipts.slice(RECEIPTS), ...done]);
}

/** Removes what an app that was killed left of an installer archive. Another app may be writing one just now. */
export async function tidyArchives(downloads: string, now = Date.now()): Promise<void> {
  const parts = filesIn(downloads, ARCHIVE_PART);
  await removeAll(
    downloads,
    parts.filter(({ changedAt }) => now - changedAt > BEING_SAVED),
  );
}

interface Found {
  readonly name: string;
  readonly changedAt: number;
}

function filesIn(folder: string, named = /./): readonly Found[] {
  if (entryAt(folder)?.kind !== 'folder') return [];
  return namesIn(folder).flatMap((name) => {
    const entry = named.test(name) ? entryAt(join(folder, name)) : undefined;
    return entry?.kind === 'file' ? [{ name, changedAt: entry.changedAt }] : [];
  });
}

/** Nobody has to let us see what they loaded. */
function namesIn(folder: string): readonly string[] {
  try {
    return listFolder(folder);
  } catch {
    return [];
  }
}

async function removeAll(folder: string, files: readonly Found[]): Promise<void> {
  for (const { name } of files) {
    // Windows keeps what still runs.
    await removeFile(join(folder, name)).catch(() => {});
  }
}
