// Copies a published installer in a thread of its own, and reads from the disk what came of it.
import { createHash } from 'node:crypto';
import { copyChunks, readChunks } from '../../platform/files/chunks.ts';
import { removePatiently, renamePatiently } from '../../platform/files/safe-write.ts';
import { workInThread } from '../../platform/system/thread.ts';
import { installerArchive } from '../installer-archive.ts';

export interface KeepInstaller {
  readonly from: string;
  readonly to: string;
  /** The checksum that was signed: a file with any other isn't kept. */
  readonly sha256: string;
}

interface Proof {
  readonly bytes: number;
  readonly sha256: string;
}
export type InstallerProof = Readonly<Record<'installer' | 'zip', Proof>>;

async function keep({ from, to, sha256 }: KeepInstaller): Promise<InstallerProof> {
  const part = `${to}.part`;
  removePatiently(part);
  copyChunks(from, part, () => {});
  const [installer, archive] = [createHash('sha256'), createHash('sha256')];
  let size = 0;
  readChunks(part, (chunk) => {
    installer.update(chunk);
    size += chunk.length;
  });
  if (installer.digest('hex') !== sha256) {
    removePatiently(part);
    throw new Error(`${from} is not the installer that was signed`);
  }
  let packed = 0;
  for await (const chunk of installerArchive(part, size)) {
    archive.update(chunk);
    packed += chunk.length;
  }
  renamePatiently(part, to);
  return { installer: { bytes: size, sha256 }, zip: { bytes: packed, sha256: archive.digest('hex') } };
}

await workInThread(keep);
