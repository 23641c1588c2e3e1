// The files of a download: opened only as the very file that was looked at, and believed only after reading them.
import type { Hash } from 'node:crypto';
import {
  type FileLook,
  type LongFile,
  type LongFileMode,
  lookAt,
  openLongFile,
} from '../../../platform/files/long-file.ts';
import { UserError } from '../../shared/user-error.ts';

const BLOCK = 524_288;

/** Nothing when there is no such file. */
export async function downloadStat(path: string): Promise<FileLook | undefined> {
  const look = await lookAt(path);
  if (look && !look.single) throw new UserError('Die Update-Datei ist keine sichere lokale Datei.');
  return look;
}

export const sameDownloadFile = (earlier: FileLook, later: FileLook | undefined): boolean =>
  later?.single === true && later.device === earlier.device && later.inode === earlier.inode;

/** Somebody may have put another file there since the earlier look, or may do so while this one opens it. */
export async function openDownloadFile(path: string, earlier: FileLook | undefined, mode: LongFileMode) {
  const { file, look } = await openLongFile(path, mode);
  try {
    const isKnown = !earlier || (sameDownloadFile(earlier, look) && earlier.size === look.size);
    if (isKnown && sameDownloadFile(look, await lookAt(path))) return file;
    throw new UserError('Die lokale Update-Datei wurde während der Prüfung geändert.');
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
