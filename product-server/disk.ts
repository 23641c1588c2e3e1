// How much room there is on the server's disk.
import { statfs } from 'node:fs/promises';

export interface DiskSpace {
  /** Bytes. */
  readonly free: number;
  readonly percent: number;
}
/** Nothing where the system doesn't tell. */
export type Disk = () => Promise<DiskSpace | undefined>;

export const diskOf =
  (folder: string): Disk =>
  async () => {
    const disk = await statfs(folder).catch(() => undefined);
    return disk && { free: disk.bavail * disk.bsize, percent: (disk.bavail / disk.blocks) * 100 };
  };
