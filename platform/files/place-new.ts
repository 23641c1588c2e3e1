// Gives a finished file its name, and never takes one that is in use.
import { constants, copyFile, link, open } from 'node:fs/promises';

/** What file systems answer that can't give a file a second name. */
const NO_LINKS = new Set(['EPERM', 'ENOTSUP', 'EOPNOTSUPP', 'ENOSYS', 'EMLINK', 'EINVAL', 'EISDIR', 'UNKNOWN']);

/**
 * Gives the file the name `to`, and leaves it its old one as well. Where a file can't have two names it is copied, and
 * the copy may be cut off half-way. Gives nothing when there is something at `to` already.
 */
export async function placeNew(from: string, to: string): Promise<'linked' | 'copied' | undefined> {
  try {
    await link(from, to);
    return 'linked';
  } catch (error) {
    const { code = '' } = error as NodeJS.ErrnoException;
    if (code === 'EEXIST') return undefined;
    if (!NO_LINKS.has(code)) throw error;
    return copyWhole(from, to);
  }
}

async function copyWhole(from: string, to: string): Promise<'copied' | undefined> {
  try {
    await copyFile(from, to, constants.COPYFILE_EXCL);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return undefined;
    throw error;
  }
  const file = await open(to, 'r+');
  await file.sync().finally(() => file.close());
  return 'copied';
}
