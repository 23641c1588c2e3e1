// Makes a backup of the whole server while it runs: first people's files, then the database, then the files that came
// in between. Until then no file is cleared from the disk, so that whatever the database names is there. The backup may
// be killed at any moment: chunks and lists are whole or not there, and the next try goes on with what it has.
import { join } from 'node:path';
import { readChunks } from '../../platform/files/chunks.ts';
import { entryAt, namesThere } from '../../platform/files/folders.ts';
import { type Writing, writing } from '../../platform/files/safe-write.ts';
import { openChunks } from './chunks.ts';
import { copyDatabase, filesNamedIn, filesNamedNow, removeDatabase, sizeOfDatabase } from './database-copy.ts';
import {
  DATABASE,
  type KeptFile,
  type ManifestFile,
  manifestsIn,
  type Summary,
  summaryOf,
  writeManifest,
} from './manifests.ts';
import { type Losses, openUnfinished } from './unfinished.ts';

/** The pages that were published, and the packages that went to the stores. */
const FOLDERS = ['pages', 'extension-packages'];
/** The sign-ins that ended when the database could take nothing. */
const SIGNED_OUT = 'signed-out';
/** Most pages of the database stay as they are: the smaller its chunks, the fewer are new. */
const PIECE = 65_536;
/** In bytes: how much the backup writes before it looks again how much room there is. */
const STRIDE = 16_777_216;

export interface Progress {
  readonly phase: 'files' | 'sqlite';
  readonly files: number;
  readonly bytes: number;
  /** Bytes that were written anew; the rest was there. */
  readonly newBytes: number;
}

export interface CaptureHost {
  /** Fails where the backup has to end for now. What it has of the database counts only once it has all of it. */
  mayGoOn(phase: Progress['phase']): void;
  /** How many bytes may still be written. */
  room(): Promise<number>;
  /** While `work` runs, the server clears no file from its disk. */
  holding<T>(work: () => Promise<T>): Promise<T>;
  told(progress: Progress): void;
}

const isGone = (error: unknown) => (error as NodeJS.ErrnoException).code === 'ENOENT';

export class NoRoom extends Error {}

export interface CapturedBackup extends ManifestFile {
  readonly summary: Summary;
  readonly lost: Losses;
}

export async function capture(
  id: string,
  folder: string,
  host: CaptureHost,
  now: () => number = Date.now,
  io: Writing = writing,
): Promise<CapturedBackup> {
  const place = join(folder, 'backups');
  const copy = join(place, 'copy.sqlite');
  const chunks = openChunks(place, io);
  for (const name of chunks.due(now())) {
    host.mayGoOn('files');
    chunks.check(name, now());
  }
  const unfinished = openUnfinished(place, { id, now: now() }, chunks, io);
  const fileByPath = new Map<string, KeptFile>();
  let phase: Progress['phase'] = 'files';
  let [bytes, fresh] = [0, unfinished.fresh];
  let room = 0;
  let writtenSinceLook = STRIDE;
  let missingUploads = 0;

  const tell = () => host.told({ phase, files: fileByPath.size, bytes, newBytes: fresh });
  async function look(wanted: number): Promise<void> {
    host.mayGoOn(phase);
    if (writtenSinceLook + wanted >= STRIDE) {
      room = await host.room();
      writtenSinceLook = 0;
    }
  }
  function add(file: KeptFile): void {
    bytes -= fileByPath.get(file.path)?.size ?? 0;
    fileByPath.set(file.path, file);
    bytes += file.size;
    tell();
  }

  function read(path: string, from: string): KeptFile & { readonly fresh: number } {
    const names: string[] = [];
    let [size, newBytes] = [0, 0];
    readChunks(from, (chunk) => {
      const length = path === DATABASE ? PIECE : chunk.length;
      for (let at = 0; at < chunk.length; at += length) {
        const piece = chunk.subarray(at, at + length);
        if (writtenSinceLook + piece.length > room) throw new NoRoom();
        // Without its database, a backup is worth nothing.
        const { name, isNew } = chunks.keep(piece, path === DATABASE);
        names.push(name);
        size += piece.length;
        if (isNew) [newBytes, writtenSinceLook] = [newBytes + piece.length, writtenSinceLook + piece.length];
      }
    });
    fresh += newBytes;
    return { path, size, blocks: names, fresh: newBytes };
  }

  async function takeUpload(name: string, isNeeded: boolean): Promise<void> {
    const path = `files/${name}`;
    if (fileByPath.has(path)) return;
    const known = unfinished.find(path);
    if (known) return add(known);
    await look(0);
    try {
      const { fresh, ...file } = read(path, join(folder, path));
      unfinished.note(file, fresh);
      add(file);
    } catch (error) {
      // The file was deleted meanwhile, or lost long ago.
      if (!isGone(error)) throw error;
      if (isNeeded) missingUploads++;
    }
  }
  /** The files in these folders never change either, once they are whole. */
  async function takeFolder(path: string): Promise<void> {
    const from = join(folder, path);
    const entry = entryAt(from);
    if (entry?.kind === 'folder') for (const name of namesThere(from)) await takeFolder(`${path}/${name}`);
    if (entry?.kind !== 'file' || fileByPath.get(path)?.size === entry.size) return;
    const known = unfinished.find(path);
    if (known?.size === entry.size) return add(known);
    await takeOther(path);
  }
  async function takeOther(path: string): Promise<void> {
    await look(0);
    try {
      add(read(path, join(folder, path)));
    } catch (error) {
      if (!isGone(error)) throw error;
    }
  }

  async function takeDatabase(): Promise<readonly string[]> {
    const source = join(folder, DATABASE);
    await look(STRIDE);
    if (sizeOfDatabase(source) > room) throw new NoRoom();
    try {
      await copyDatabase(source, copy);
      const names = filesNamedIn(copy);
      await look(STRIDE);
      add(read(DATABASE, copy));
      return names;
    } finally {
      removeDatabase(copy);
    }
  }

  async function run(): Promise<CapturedBackup> {
    // A backup that was killed may have left its copy.
    removeDatabase(copy);
    const [done] = manifestsIn(place).filter((manifest) => manifest.id === id);
    const summary = done && (await summaryOf(done));
    if (summary) return { ...done, summary, lost: unfinished.lost() };
    for (const name of filesNamedNow(join(folder, DATABASE))) await takeUpload(name, false);
    // Some of these files may be cleared before the database is done, which still names them.
    for (const path of FOLDERS) await takeFolder(path);
    phase = 'sqlite';
    tell();
    const namedPaths = await host.holding(async () => {
      const names = await takeDatabase();
      for (const name of names) await takeUpload(name, true);
      return new Set(names.map((name) => `files/${name}`));
    });
    for (const path of FOLDERS) await takeFolder(path);
    await takeOther(SIGNED_OUT);
    const files = [...fileByPath.values()].filter(({ path }) => !path.startsWith('files/') || namedPaths.has(path));
    const sum = files.reduce((sum, { size }) => sum + size, 0);
    chunks.settle();
    const whole: Summary = { format: 1, id, at: now(), files: files.length, bytes: sum, missing: missingUploads };
    return { ...writeManifest(place, whole, files, io), summary: whole, lost: unfinished.lost() };
  }

  const captured = await run().finally(unfinished.close);
  unfinished.forget();
  return captured;
}
