// A profile folder can hold nothing but the caches of a start that broke off before it had chosen its folder.
import { join } from 'node:path';
import { entryAt, listFolder } from '../../../platform/files/folders.ts';

const STATE = 'Local State';
const CACHES = ['GPUPersistentCache', 'ShaderCache'];
const STATE_LIMIT = 65_536;
const FILE_LIMIT = 16_777_216;
const TOTAL_LIMIT = 67_108_864;
const DEEPEST = 12;
const MOST_ENTRIES = 4096;

/** Never fails: whatever can't be judged is no stub. */
export function isStartStub(folder: string): boolean {
  try {
    const names = listFolder(folder);
    if (names.length === 0 || !names.every((name) => name === STATE || CACHES.includes(name))) return false;
    const sum = { bytes: 0, entries: 0 };
    const allSmall = names.every((name) => {
      const path = join(folder, name);
      const entry = entryAt(path);
      if (name !== STATE) return entry?.kind === 'folder' && isSmallTree(path, 0, sum);
      sum.bytes += entry?.size ?? 0;
      return entry?.kind === 'file' && entry.size <= STATE_LIMIT;
    });
    return allSmall && sum.bytes <= TOTAL_LIMIT;
  } catch {
    return false;
  }
}

function isSmallTree(folder: string, depth: number, sum: { bytes: number; entries: number }): boolean {
  if (depth > DEEPEST) return false;
  for (const name of listFolder(folder)) {
    sum.entries++;
    const path = join(folder, name);
    const entry = entryAt(path);
    if (sum.entries > MOST_ENTRIES || !entry || entry.kind === 'other') return false;
    if (entry.kind === 'folder') {
      if (!isSmallTree(path, depth + 1, sum)) return false;
      continue;
    }
    sum.bytes += entry.size;
    if (entry.size > FILE_LIMIT || sum.bytes > TOTAL_LIMIT) return false;
  }
  return true;
}
