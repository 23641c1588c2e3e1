// The list of a state's files stands beside them and is written last: without one, somebody still builds. The same files
// give the same list, so its digest is the state's.
import { readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { join, relative, sep } from 'node:path';
import { isRecord, recordIn } from '../../app/shared/is-record.ts';
import { sha256 } from '../../platform/files/digest.ts';
import { writeFileSafely } from '../../platform/files/safe-write.ts';

export const LIST = 'files.json';

export interface ListedFile {
  readonly sha256: string;
  /** In bytes. */
  readonly size: number;
}
/** The files by their paths below the state's folder. */
export type FileList = Readonly<Record<string, ListedFile>>;

export interface BuiltState {
  readonly digest: string;
  readonly files: FileList;
  /** In milliseconds. */
  readonly builtAt: number;
}

/** Paths lead two folders deep at most, in plain letters: none leads anywhere else. */
export const isOwnPath = (path: string): boolean => /^(?:[\w-]+\/){0,2}[\w.-]+$/.test(path) && !path.includes('..');

/** Takes the list away, before anything of a new state is written. */
export const takeList = (folder: string): void => rmSync(join(folder, LIST), { force: true });

const isListed = ([path, file]: readonly [string, unknown]): boolean =>
  isOwnPath(path) &&
  isRecord(file) &&
  /^[0-9a-f]{64}$/.test(String(file.sha256)) &&
  Number.isSafeInteger(file.size) &&
  Number(file.size) >= 0;

/** Writes the list, once all files are there. */
export function writeList(folder: string): void {
  const names = readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && entry.name !== LIST)
    .map((entry) => relative(folder, join(entry.parentPath, entry.name)).split(sep).join('/'))
    .sort();
  const files = names.map((name) => {
    const bytes = readFileSync(join(folder, name));
    return [name, { sha256: sha256(bytes), size: bytes.length }] as const;
  });
  writeFileSafely(join(folder, LIST), textOf(Object.fromEntries(files)));
}

export const textOf = (files: FileList): string => JSON.stringify({ files });

/** Gives nothing while there is no list, or none that can be trusted. */
export function readList(folder: string): BuiltState | undefined {
  const path = join(folder, LIST);
  const stats = statSync(path, { throwIfNoEntry: false });
  if (!stats) return undefined;
  const text = readFileSync(path, 'utf8');
  const files = recordIn(text)?.files;
  if (!isRecord(files) || !Object.entries(files).every(isListed)) return undefined;
  return { digest: sha256(text), files: files as unknown as FileList, builtAt: stats.mtimeMs };
}
