// What people upload never changes: a file that a backup has read is not read again, neither by the next backup nor by
// one that goes on after it broke off. Old pictures alone lose what cameras noted, and lose it anew once they are
// restored. Each backup notes at once which files it has.
import { join } from 'node:path';
import { namesThere } from '../../platform/files/folders.ts';
import { removePatiently, type Writing, writing } from '../../platform/files/safe-write.ts';
import { type Chunks, readWhole } from './chunks.ts';
import { DATABASE, type KeptFile, linesIn, type ManifestFile, manifestsIn, nameAt, readManifest } from './manifests.ts';

/** What backups can't give back any more, nor the server itself. */
export interface Losses {
  /** Backups without their list or their database: nothing can be restored from them. */
  readonly backups: readonly Pick<ManifestFile, 'id' | 'name'>[];
  /** Lost files of the other backups, by their path: each with the newest backup that should have it. */
  readonly files: ReadonlyMap<string, string>;
}

/** `fresh`: the bytes that had to be written for the file. */
type Note = KeptFile & { readonly fresh: number };

export interface Unfinished {
  /** Finds a file of which all chunks are there. */
  find(path: string): KeptFile | undefined;
  note(file: KeptFile, fresh: number): void;
  /** How many bytes this backup had written before it broke off. */
  readonly fresh: number;
  /** What is damaged, and wasn't found again. */
  lost(): Losses;
  /** To be called once there is a manifest. */
  forget(): void;
  close(): void;
}

export function openUnfinished(
  place: string,
  { id, now }: { readonly id: string; readonly now: number },
  chunks: Chunks,
  io: Writing = writing,
): Unfinished {
  const folder = join(place, 'unfinished');
  io.mkdirSync(folder, { recursive: true, mode: 0o700 });
  const ownJournal = `${id}.jsonl`;
  const names = namesThere(folder);
  const notes = new Map(names.map((name) => [name, linesIn(readWhole(join(folder, name))) as Note[]]));
  const usedChunks = new Set([...notes.values()].flat().flatMap((file) => file.blocks));
  const manifests = manifestsIn(place);
  // A backup that was made while the clock was ahead would stay the newest until then.
  const newest = manifests.find(({ name }) => name <= nameAt(now)) ?? manifests[0];
  let newestFiles: readonly KeptFile[] = [];
  let isReadable = true;
  const lackingChunks = new Set<string>();
  // The lists are read one at a time: together they may be long.
  for (const manifest of manifests) {
    const files = filesOf(manifest);
    if (!files) isReadable = false;
    else if (manifest === newest) newestFiles = files;
    for (const file of files ?? []) {
      for (const block of file.blocks) usedChunks.add(block);
      if (!chunks.has(file)) for (const block of file.blocks) if (!chunks.isThere(block)) lackingChunks.add(block);
    }
  }
  const fileByPath = new Map([newestFiles, ...notes.values()].flat().map((file) => [file.path, file]));
  // Clears chunks that no backup needs any more. Where a list can't be read, nobody knows which these are.
  if (!notes.has(ownJournal) && isReadable) chunks.removeAllBut(usedChunks);

  const journal = io.openSync(join(folder, ownJournal), 'a', 0o600);
  // The last line may have broken off in its middle.
  io.writeSync(journal, Buffer.from('\n'));
  return {
    fresh: (notes.get(ownJournal) ?? []).reduce((sum, { fresh }) => sum + fresh, 0),
    find(path) {
      const file = fileByPath.get(path);
      return file && chunks.has(file) ? file : undefined;
    },
    lost() {
      const [brokenBackups, lostFiles]: [ManifestFile[], Map<string, string>] = [[], new Map()];
      if (isReadable && [...lackingChunks].every(chunks.isThere)) return { backups: brokenBackups, files: lostFiles };
      for (const manifest of manifests) {
        const torn = filesOf(manifest)?.filter((file) => !file.blocks.every(chunks.isThere));
        if (!torn || torn.some(({ path }) => path === DATABASE)) brokenBackups.push(manifest);
        else for (const { path } of torn) if (!lostFiles.has(path)) lostFiles.set(path, manifest.name);
      }
      return { backups: brokenBackups, files: lostFiles };
    },
    note: (file, fresh) => void io.writeSync(journal, Buffer.from(`${JSON.stringify({ ...file, fresh })}\n`)),
    forget() {
      for (const name of new Set([ownJournal, ...names])) removePatiently(join(folder, name), io);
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
