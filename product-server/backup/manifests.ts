// The list of what a backup holds: a line about all of it, then one for each file. Its own name has its hash.
import { open } from 'node:fs/promises';
import { join } from 'node:path';
import { ensureFolder, namesThere } from '../../platform/files/folders.ts';
import { type Writing, writeFileSafely, writing } from '../../platform/files/safe-write.ts';
import { readWhole, sumOf } from './chunks.ts';

export const DATABASE = 'server.sqlite';

export interface KeptFile {
  /** The path in the server's folder. */
  readonly path: string;
  readonly size: number;
  readonly blocks: readonly string[];
}

export interface Summary {
  readonly format: 1;
  /** The id of the backup's job. */
  readonly id: string;
  /** In milliseconds. */
  readonly at: number;
  readonly files: number;
  readonly bytes: number;
  /** Files that the server had lost before. */
  readonly missing: number;
}

export interface ManifestFile {
  readonly path: string;
  /** A name for people: it says when the backup was made. */
  readonly name: string;
  readonly id: string;
  readonly sha256: string;
}

const NAME = /^(tivora-[\d-]+)_([0-9a-f]{32})_([0-9a-f]{64})\.jsonl$/;
const SUMMARY_LENGTH = 1000;

export const nameAt = (at: number) =>
  `tivora-${new Date(at).toISOString().slice(0, 19).replace('T', '-').replaceAll(':', '')}`;

/**
 * Gives the newest first. Fails where nobody can tell which lists there are: the chunks that they need would count as
 * left over.
 */
export function manifestsIn(place: string): ManifestFile[] {
  const folder = join(place, 'manifests');
  return namesThere(folder)
    .toSorted()
    .reverse()
    .flatMap((file) => {
      const [, name = '', id = '', sha256 = ''] = NAME.exec(file) ?? [];
      return name ? [{ path: join(folder, file), name, id, sha256 }] : [];
    });
}

export function writeManifest(
  place: string,
  summary: Summary,
  files: Iterable<KeptFile>,
  io: Writing = writing,
): ManifestFile {
  const folder = join(place, 'manifests');
  ensureFolder(folder);
  const lines = [JSON.stringify(summary)];
  for (const { path, size, blocks } of files) lines.push(JSON.stringify({ path, size, blocks }));
  const bytes = Buffer.from(`${lines.join('\n')}\n`);
  const [name, sha256] = [nameAt(summary.at), sumOf(bytes)];
  const path = join(folder, `${name}_${summary.id}_${sha256}.jsonl`);
  writeFileSafely(path, bytes, io);
  return { path, name, id: summary.id, sha256 };
}

export class DamagedManifest extends Error {
  constructor(path: string) {
    super(`This list of a backup isn't what it was: ${path}`);
  }
}

export function readManifest({ path, sha256 }: ManifestFile): {
  readonly summary: Summary;
  readonly files: KeptFile[];
} {
  const bytes = readWhole(path);
  if (sumOf(bytes) !== sha256) throw new DamagedManifest(path);
  const [summary, ...files] = linesIn(bytes);
  return { summary: summary as Summary, files: files as KeptFile[] };
}

/** Reads the beginning of the list alone. Gives nothing for a list that can't be read. */
export async function summaryOf({ path }: ManifestFile): Promise<Summary | undefined> {
  try {
    const file = await open(path);
    try {
      const { buffer, bytesRead } = await file.read(Buffer.alloc(SUMMARY_LENGTH), 0, SUMMARY_LENGTH, 0);
      return JSON.parse(buffer.toString('utf8', 0, bytesRead).split('\n', 1)[0] ?? '');
    } finally {
      await file.close();
    }
  } catch {
    return undefined;
  }
}

/** Leaves out what broke off in the middle of a line. */
export function linesIn(bytes: Buffer): unknown[] {
  const lines: unknown[] = [];
  for (let start = 0; ; ) {
    const end = bytes.indexOf(10, start);
    if (end === -1) return lines;
    try {
      lines.push(JSON.parse(bytes.toString('utf8', start, end)));
    } catch {}
    start = end + 1;
  }
}
