// Whether a backup is still what it was: each of its chunks is read. Those that have changed are set aside: otherwise
// all later backups would rely on them.
import { DamagedChunk, readChunk, setAside } from './chunks.ts';
import { DamagedManifest, type ManifestFile, readManifest } from './manifests.ts';

export interface Check {
  /** "late" when the time was over first. */
  readonly state: 'sound' | 'damaged' | 'late';
  /** How many files there are, and how many of them aren't what they were. */
  readonly files: number;
  readonly damaged: number;
}

export function check(place: string, manifest: ManifestFile, isLate: () => boolean): Check {
  let files: ReturnType<typeof readManifest>['files'];
  try {
    ({ files } = readManifest(manifest));
  } catch (error) {
    if (error instanceof DamagedManifest) return { state: 'damaged', files: 0, damaged: 0 };
    throw error;
  }
  const soundByChunk = new Map<string, boolean>();
  function isSound(chunk: string): boolean {
    const before = soundByChunk.get(chunk);
    if (before !== undefined) return before;
    let sound = true;
    try {
      readChunk(place, chunk);
    } catch (error) {
      if (!(error instanceof DamagedChunk)) throw error;
      if (error.isChanged) setAside(place, chunk);
      sound = false;
    }
    soundByChunk.set(chunk, sound);
    return sound;
  }
  let damaged = 0;
  const resultOr = (otherwise: Check['state']): Check => ({
    state: damaged > 0 ? 'damaged' : otherwise,
    files: files.length,
    damaged,
  });
  for (const { blocks } of files) {
    let isWhole = true;
    for (const chunk of blocks) {
      if (isLate()) return resultOr('late');
      if (!isSound(chunk)) isWhole = false;
    }
    if (!isWhole) damaged++;
  }
  return resultOr('sound');
}
