// How much room there is on the server's disk, and when that is too little.
import { statfs } from 'node:fs/promises';
import type { StorageHealth } from '../app/shared/console/storage-actions.ts';

export interface DiskSpace {
  /** Bytes. */
  readonly free: number;
  readonly total: number;
  readonly percent: number;
}
/** Gives nothing where the system doesn't tell. */
export type Disk = () => Promise<DiskSpace | undefined>;

export const diskOf =
  (folder: string): Disk =>
  async () => {
    const disk = await statfs(folder).catch(() => undefined);
    return (
      disk && {
        free: disk.bavail * disk.bsize,
        total: disk.blocks * disk.bsize,
        percent: (disk.bavail / disk.blocks) * 100,
      }
    );
  };

/** Uploads that fill the rest would keep everybody from writing and signing up. */
export async function isNearlyFull(disk: Disk): Promise<boolean> {
  const space = await disk();
  return space !== undefined && healthOfSpace(space.percent) === 'critical';
}

/** The room is scarce once no more than so many percent of the disk are free. */
export const SCARCE = { warning: 10, critical: 5 } as const;

export function healthOfSpace(percent: number): StorageHealth {
  if (percent <= SCARCE.critical) return 'critical';
  return percent <= SCARCE.warning ? 'warning' : 'ok';
}
