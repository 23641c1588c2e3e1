// What people upload never changes: a file that a backup has read is not read again, neither by the next one nor by one
// that goes on after it broke off. Each notes at once which files it has.
import { join } from 'node:path';
import { namesThere } from '../../platform/files/folders.ts';
import { removePatiently, type Writing, writing } from '../../platform/files/safe-write.ts';
import { type Blocks, readWhole } from './blocks.ts';
import { type KeptFile, linesIn, manifestsIn, readManifest } from './manifests.ts';

/** `fresh`: the bytes that had to be written for it. */
type Note = KeptFile & { readonly fresh: number };

export interface Unfinished {
  /** All of its blocks are there. */
  find(path: string): KeptFile | undefined;
  note(file: KeptFile, fresh: number): void;
  /** What this backup had written before it broke off. */
  readonly fresh: number;
  /** Once there is a manifest. */
  forget(): void;
  close(): void;
}

export function openUnfinished(place: string, id: string, blocks: Blocks, io: Writing = writing): Unfinished {
  const folder = join(place, 'unfinished');
  io.mkdirSync(folder, { recursive: true, mode: 0o700 });
  const own = `${id}.jsonl`;
  const names = namesThere(folder);
  const notes = new Map(names.map((name) => [name, linesIn(readWhole(join(folder, name))) as Note[]]));
  const [newest, ...older] = manifestsIn(place);
  const last = newest ? filesOf(newest) : [];
  const all = [last ?? [], ...notes.values()].flat();
  const known = new Map(all.map((file) => [file.path, file]));
  if (!notes.has(own)) clear();

  /** What no backup needs any more. Where one can't be read, nobody knows what that is. */
  function clear(): void {
    const used = new Set(all.flatMap((file) => file.blocks));
    if (!last) return;
    // One at a time: together they may be long.
    for (const manifest of older) {
      const files = filesOf(manifest);
      if (!files) return;
      for (const file of files) for (const block of file.blocks) used.add(block);
    }
    blocks.removeAllBut(used);
  }

  const journal = io.openSync(join(folder, own), 'a', 0o600);
  // One that broke off in the middle of a line.
  io.writeSync(journal, Buffer.from('\n'));
  return {
    fresh: (notes.get(own) ?? []).reduce((sum, { fresh }) => sum + fresh, 0),
    find(path) {
      const file = known.get(path);
      return file?.blocks.every(blocks.has) ? file : undefined;
    },
    note: (file, fresh) => void io.writeSync(journal, Buffer.from(`${JSON.stringify({ ...file, fresh })}\n`)),
    forget() {
      for (const name of new Set([own, ...names])) removePatiently(join(folder, name), io);
    },
    close: () => io.closeSync(journal),
  };
}

function filesOf(manifest: Parameters<typeof readManifest>[0]): readonly KeptFile[] | undefined {
  try {
    return readManifest(manifest).files;
  } catch (error) {
    console.error(error);
    return undefined;
  }
}
