// What earlier updates left in the profile.
import { join } from 'node:path';
import { entryAt, listFolder } from '../../../platform/files/folders.ts';
import { removeFile } from '../../../platform/files/long-file.ts';

/** A worker waits four minutes at most, and ten more for its installer. */
const IN_USE = 3_600_000;
/** Enough to see what happened. */
const RECEIPTS = 20;

const INSTALLER = /^Tivora-Setup-(\d+\.\d+\.\d+)\.exe(?:\.[0-9a-f]{64}\.part)?$/;
const RECEIPT = /^handoff-[0-9a-f-]{36}\.json$/;
/** Jobs, copies of the worker, receipts that were being written, and cancellations. */
const OF_ATTEMPT = /^(?:job-[0-9a-f-]{36}\.json|native-worker-[0-9a-f-]{36}\.exe|handoff-[0-9a-f-]{36}\.json\..+)$/;

const isNewer = (version: string, than: string) => version.localeCompare(than, 'en', { numeric: true }) > 0;

/** Removes installers up to the installed version, and what belongs to hand-overs that are long over. */
export async function tidyUpdates(folder: string, installed: string, now = Date.now()): Promise<void> {
  if (!entryAt(folder)) return;
  const files = listFolder(folder).flatMap((name) => {
    const entry = entryAt(join(folder, name));
    return entry?.kind === 'file' ? [{ name, changedAt: entry.changedAt }] : [];
  });
  const receipts = files.filter(({ name }) => RECEIPT.test(name)).sort((one, other) => other.changedAt - one.changedAt);
  const done = files.filter(({ name, changedAt }) => {
    const [, version] = INSTALLER.exec(name) ?? [];
    return version ? !isNewer(version, installed) : OF_ATTEMPT.test(name) && now - changedAt > IN_USE;
  });
  for (const { name } of [...receipts.slice(RECEIPTS), ...done]) {
    // Windows keeps what still runs.
    await removeFile(join(folder, name)).catch(() => {});
  }
}
