// The source that jobs may be about: the files from which the service is built, and nothing that lies beside them. It may
// change while the server runs.
import { createHash } from 'node:crypto';
import { readdir, readFile, stat } from 'node:fs/promises';
import { extname, join, relative, sep } from 'node:path';

const FOLDERS = ['app', 'platform', 'product-server', 'tools'];
const KINDS = ['.ts', '.mjs', '.css', '.html', '.json', '.svg'];
/** Installed packages are the work of others. */
const PACKAGES = 'node_modules';
/** In milliseconds: how long a catalogue holds. */
const HOLDS = 60_000;
/** How many files are looked at in one go: others are answered in between. */
const AT_ONCE = 100;

export interface Catalogue {
  /** How many bytes each file has, by its path. */
  readonly files: ReadonlyMap<string, number>;
  /** The digest changes as soon as any of the files is written. */
  readonly digest: string;
  readonly revision: string;
}

export interface Source {
  /**
   * Gives the catalogue as it was a moment ago; with `anew`, as it is. Gives nothing where the server runs without its
   * source.
   */
  catalogue(anew?: boolean): Promise<Catalogue | undefined>;
  read(path: string): Promise<string>;
}

async function pathsIn(root: string, folder: string): Promise<string[]> {
  const found = await readdir(join(root, folder), { recursive: true, withFileTypes: true }).catch(() => []);
  return found
    .filter((entry) => entry.isFile() && KINDS.includes(extname(entry.name)) && !entry.name.includes('.test.'))
    .map((entry) => join(entry.parentPath, entry.name))
    .filter((path) => !relative(root, path).split(sep).includes(PACKAGES))
    .sort();
}

async function readCatalogue(root: string): Promise<Catalogue | undefined> {
  const paths = (await Promise.all(FOLDERS.map((folder) => pathsIn(root, folder)))).flat();
  if (paths.length === 0) return undefined;
  const files = new Map<string, number>();
  const digest = createHash('sha256');
  let newest = 0;
  for (let at = 0; at < paths.length; at += AT_ONCE) {
    const some = paths.slice(at, at + AT_ONCE);
    for (const [index, { size, mtimeMs }] of (await Promise.all(some.map((path) => stat(path)))).entries()) {
      const path = relative(root, some[index] ?? '').replaceAll(sep, '/');
      files.set(path, size);
      digest.update(JSON.stringify([path, size, mtimeMs]));
      newest = Math.max(newest, mtimeMs);
    }
  }
  const revision = `quellen-${new Date(newest).toISOString().slice(0, 10)}`;
  return { files, digest: digest.digest('hex'), revision };
}

export function openSource(folder: string | undefined): Source {
  let cached: { readonly at: number; readonly found: Promise<Catalogue | undefined> } | undefined;
  return {
    async catalogue(anew = false) {
      if (folder === undefined) return undefined;
      const earlier = cached;
      if (earlier && !anew && performance.now() - earlier.at < HOLDS) return earlier.found;
      const found = readCatalogue(folder);
      cached = { at: performance.now(), found };
      // A file may have gone while somebody looked: then the next one looks again.
      found.catch(() => (cached = undefined));
      return earlier && !anew ? earlier.found : found;
    },
    read: (path) => readFile(join(folder ?? '', path), 'utf8'),
  };
}
