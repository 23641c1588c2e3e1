// What people upload never changes: a file that a backup has read is not read again, neither by the next one nor by one
// that goes on after it broke off. Each notes at once which files it has.
import { join } from 'node:path';
import { namesThere } from '../../platform/files/folders.ts';
import { removePatiently, type Writing, writing } from '../../platform/files/safe-write.ts';
import { type Chunks, readWhole } from './chunks.ts';
import { DATABASE, type KeptFile, linesIn, type ManifestFile, manifestsIn, nameAt, readManifest } from './manifests.ts';

/** What backups can't give back any more, and the server neither. */
export interface Losses {
  /** Those without their list or their database: nothing can be restored from them. */
  readonly backups: readonly Pick<ManifestFile, 'id' | 'name'>[];
  /** Of the others, by their path: the newest one that should have them. */
  readonly files: ReadonlyMap<string, string>;
}

/** `fresh`: the bytes that had to be written for it. */
type Note = KeptFile & { readonly fresh: number };

export interface Unfinished {
  /** All of its blocks are there. */
  find(path: string): KeptFile | undefined;
  note(file: KeptFile, fresh: number): void;
  /** What this backup had written before it broke off. */
  readonly fresh: number;
  /** What is damaged, and wasn't found again. */
  lost(): Losses;
  /** Once there is a manifest. */
  forget(): void;
  close(): void;
}

export function openUnfinished(
  place: string,
  { id, now }: { readonly id: string; readonly now: number },
  blocks: Chunks,
  io: Writing = writing,
): Unfinished {
  const folder = join(place, 'unfinished');
  io.mkdirSync(folder, { recursive: true, mode: 0o700 });
  const own = `${id}.jsonl`;
  const names = namesThere(folder);
  const notes = new Map(names.map((name) => [name, linesIn(readWhole(join(folder, name))) as Note[]]));
  const used = new Set([...notes.values()].flat().flatMap((file) => file.blocks));
  const manifests = manifestsIn(place);
  // One that was made while the clock was ahead would stay the newest until then.
  const newest = manifests.find(({ name }) => name <= nameAt(now)) ?? manifests[0];
  let last: readonly KeptFile[] = [];
  let isReadable = true;
  const lacking = new Set<string>();
  // One at a time: together they may be long.
  for (const manifest of manifests) {
    const files = filesOf(manifest);
    if (!files) isReadable = false;
    else if (manifest === newest) last = files;
    for (const file of files ?? []) {
      for (const block of file.blocks) used.add(block);
      if (!blocks.has(file)) for (const block of file.blocks) if (!blocks.isThere(block)) lacking.add(block);
    }
  }
  const known = new Map([last, ...notes.values()].flat().map((file) => [file.path, file]));
  // What no backup needs any more. Where one can't be read, nobody knows what that is.
  if (!notes.has(own) && isReadable) blocks.removeAllBut(used);

  const journal = io.openSync(join(folder, own), 'a', 0o600);
  // One that broke off in the middle of a line.
  io.writeSync(journal, Buffer.from('\n'));
  return {
    fresh: (notes.get(own) ?? []).reduce((sum, { fresh }) => sum + fresh, 0),
    find(path) {
      const file = known.get(path);
      return file && blocks.has(file) ? file : undefined;
    },
    lost() {
      const [broken, lost]: [ManifestFile[], Map<string, string>] = [[], new Map()];
      if (isReadable && [...lacking].every(blocks.isThere)) return { backups: broken, files: lost };
      for (const manifest of manifests) {
        const torn = filesOf(manifest)?.filter((file) => !file.blocks.every(blocks.isThere));
        if (!torn || torn.some(({ path }) => path === DATABASE)) broken.push(manifest);
        else for (const { path } of torn) if (!lost.has(path)) lost.set(path, manifest.name);
      }
      return { backups: broken, files: lost };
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
