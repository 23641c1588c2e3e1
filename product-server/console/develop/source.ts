// The source that jobs may be about: the files from which the service is built, and nothing that lies beside them. It may
// change while the server runs.
import { createHash } from 'node:crypto';
import { readdir, readFile, stat } from 'node:fs/promises';
import { extname, join, sep } from 'node:path';

const FOLDERS = ['app', 'platform', 'product-server', 'tools'];
const KINDS = ['.ts', '.mjs', '.css', '.html', '.json', '.svg'];
/** Milliseconds after which somebody looks again. */
const HOLDS = 60_000;

export interface SourceFile {
  readonly bytes: number;
  readonly sha256: string;
}

export interface Catalogue {
  readonly files: ReadonlyMap<string, SourceFile>;
  /** Of all of them. */
  readonly digest: string;
  readonly revision: string;
}

export interface Source {
  /** As it was a moment ago; `now`, as it is. Nothing where the server runs without its source. */
  catalogue(now?: boolean): Promise<Catalogue | undefined>;
  read(path: string): Promise<string>;
}

export const sha256 = (content: string | Buffer): string => createHash('sha256').update(content).digest('hex');

export function openSource(folder: string | undefined): Source {
  const seen = new Map<string, SourceFile & { readonly changed: number }>();
  let last: { readonly at: number; readonly found: Promise<Catalogue | undefined> } | undefined;

  async function look(root: string): Promise<Catalogue | undefined> {
    const files = new Map<string, SourceFile>();
    let newest = 0;
    for (const part of FOLDERS) {
      const names = await readdir(join(root, part), { recursive: true, withFileTypes: true }).catch(() => []);
      const paths = names
        .filter((entry) => entry.isFile() && KINDS.includes(extname(entry.name)) && !entry.name.includes('.test.'))
        .map((entry) => join(entry.parentPath, entry.name));
      // One after another: everybody is answered in between.
      for (const path of paths.sort()) {
        const { size: bytes, mtimeMs: changed } = await stat(path);
        const before = seen.get(path);
        const isSame = before?.bytes === bytes && before.changed === changed;
        const file = isSame ? before : { bytes, changed, sha256: sha256(await readFile(path)) };
        seen.set(path, file);
        newest = Math.max(newest, changed);
        files.set(path.slice(join(root, '/').length).replaceAll(sep, '/'), file);
      }
    }
    if (files.size === 0) return undefined;
    const digest = sha256(JSON.stringify(Array.from(files, ([path, file]) => [path, file.sha256])));
    return { files, digest, revision: `quellen-${new Date(newest).toISOString().slice(0, 10)}` };
  }

  return {
    async catalogue(now = false) {
      if (folder === undefined) return undefined;
      const before = last;
      if (before && !now && Date.now() - before.at < HOLDS) return before.found;
      const found = look(folder);
      last = { at: Date.now(), found };
      // A file that went while somebody looked: the next one looks again.
      found.catch(() => (last = undefined));
      return before && !now ? before.found : found;
    },
    read: (path) => readFile(join(folder ?? '', path), 'utf8'),
  };
}
