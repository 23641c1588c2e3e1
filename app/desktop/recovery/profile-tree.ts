// A profile as bytes: what lies in it, its digest, and copies that are proven to be the same. Nothing is ever opened
// for what it means.
import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { copyChunks, readChunks } from '../../../platform/files/chunks.ts';
import { entryAt, listFolder } from '../../../platform/files/folders.ts';
import { flushFolder, type Writing, writing } from '../../../platform/files/safe-write.ts';
import { UserError } from '../../shared/user-error.ts';
import { type OnProgress, stageProgress } from './progress.ts';

const DEEPEST = 40;
const MOST_ENTRIES = 100_000;
const MOST_BYTES = 53_687_091_200;
/** Links that a killed browser leaves behind. They lead nowhere. */
const BROWSER_LINKS = ['SingletonCookie', 'SingletonLock', 'SingletonSocket'];

interface FileEntry {
  /** The way from the root, joined as this system does it. */
  readonly path: string;
  readonly size: number;
}

export interface ProfileTree<File extends FileEntry = FileEntry> {
  /** The root, which is the empty path, and all folders below it. */
  readonly dirs: readonly string[];
  readonly files: readonly File[];
  readonly bytes: number;
}

export interface HashedTree extends ProfileTree<FileEntry & { readonly sha256: string }> {
  readonly sha256: string;
}

export function ordinaryFolder(path: string): void {
  const entry = entryAt(path);
  if (!entry) throw Object.assign(new Error(`Nothing at ${path}`), { code: 'ENOENT' });
  if (entry.kind !== 'folder') {
    throw new UserError('Eine Verknüpfung oder ein ungewöhnlicher Dateityp verhindert die sichere Reparatur.');
  }
}

/** Sorts by the characters' codes, whatever the language, so that the digest is the same everywhere. */
const inOrder = (one: string, other: string) => (one < other ? -1 : Number(one > other));

export function tree(root: string): ProfileTree {
  ordinaryFolder(root);
  const dirs = [''];
  const files: FileEntry[] = [];
  let bytes = 0;
  const pendingFolders = [{ folder: '', depth: 0 }];
  for (let next = pendingFolders.pop(); next; next = pendingFolders.pop()) {
    const { folder, depth } = next;
    if (depth > DEEPEST) throw new UserError('Das Profil ist zu tief verschachtelt.');
    for (const name of listFolder(join(root, folder))) {
      const path = join(folder, name);
      const entry = entryAt(join(root, path));
      if (entry?.link && BROWSER_LINKS.includes(name) && process.platform !== 'win32') continue;
      if (entry?.link) throw new UserError('Das Profil enthält eine Verknüpfung.');
      if (entry?.kind === 'folder') {
        dirs.push(path);
        pendingFolders.push({ folder: path, depth: depth + 1 });
      } else if (entry?.kind === 'file') {
        files.push({ path, size: entry.size });
        bytes += entry.size;
      } else throw new UserError('Das Profil enthält einen ungewöhnlichen Dateityp.');
      if (files.length + dirs.length > MOST_ENTRIES || bytes > MOST_BYTES) {
        throw new UserError('Das Profil überschreitet die sichere Reparaturgrenze (100.000 Einträge / 50 GiB).');
      }
    }
  }
  files.sort((one, other) => inOrder(one.path, other.path));
  return { dirs: dirs.sort(inOrder), files, bytes };
}

export function hashTree(root: string, onProgress: OnProgress = () => {}, stage = 'Prüfen'): HashedTree {
  const listing = tree(root);
  const progress = stageProgress(onProgress, stage, listing);
  const files = listing.files.map((file) => {
    const hash = createHash('sha256');
    readChunks(join(root, file.path), (chunk) => {
      hash.update(chunk);
      progress.read(chunk.length);
    });
    progress.fileDone();
    return { ...file, sha256: hash.digest('hex') };
  });
  const all = createHash('sha256');
  for (const path of listing.dirs) all.update(`D\0${path}\n`);
  for (const { path, size, sha256 } of files) all.update(`F\0${path}\0${size}\0${sha256}\n`);
  return { ...listing, files, sha256: all.digest('hex') };
}

export interface CopyOptions {
  readonly onProgress?: OnProgress | undefined;
  readonly stage?: string;
  /** Protects the new folder before anything lies in it. */
  secure?(folder: string): void;
  readonly io?: Writing;
}

/** Copies what the listing names, and nothing that came later. The copy is on the disk and proven when this returns. */
export function copyTree(from: string, to: string, listing: HashedTree, options: CopyOptions = {}): HashedTree {
  const { onProgress = () => {}, stage = 'Sichern', secure = () => {}, io = writing } = options;
  if (entryAt(to)) throw new UserError('Der Zielordner ist bereits belegt.');
  io.mkdirSync(to, { recursive: true, mode: 0o700 });
  secure(to);
  // In order, each folder comes after the one that holds it.
  for (const path of listing.dirs.slice(1)) io.mkdirSync(join(to, path), { mode: 0o700 });
  const progress = stageProgress(onProgress, stage, listing);
  for (const { path } of listing.files) {
    copyChunks(join(from, path), join(to, path), progress.read, io);
    progress.fileDone();
  }
  for (const path of listing.dirs) flushFolder(join(to, path), io);
  const copy = hashTree(to, onProgress, `${stage} · SHA prüfen`);
  if (copy.sha256 !== listing.sha256) {
    throw new UserError('Die Kopie stimmt nicht mit dem Original überein. Originale bleiben erhalten.');
  }
  return copy;
}
