// The fixed list of what operators find in the library. Ids stand for its entries, and never for a path: the server's
// folder also holds keys, and mails with codes.
import { open, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { type LibraryActions, type LibraryItem, LOG_LENGTH } from '../../../app/shared/console/library-actions.ts';
import { BACKUP_LOG } from '../../backup/job-list.ts';
import type { Ground } from '../../endpoint.ts';
import { seconds } from '../../seconds.ts';
import type { WholeBackup } from './inventory.ts';

export type Document = Omit<LibraryActions['admin-document']['out'], 'name'>;

export interface LibraryEntry extends LibraryItem {
  /** Reads the entry. Where this is missing, one only sees that it is there. */
  read?(): Promise<Document>;
}

type Item = Pick<LibraryEntry, 'id' | 'name' | 'category'> & {
  readonly path: string;
  read?(path: string): Promise<Document>;
};

const documentOf = (mime: string, content: Buffer | string, tail = false): Document => ({
  mime,
  content: Buffer.from(content).toString('base64'),
  tail,
});

const STYLES = /<link rel="stylesheet" href="([\w-]+\.css)[^"]*">/g;

/** Gives a page with its styles inside: where it is read, nothing else is loaded. */
async function page(path: string): Promise<Document> {
  const text = await readFile(path, 'utf8');
  const names = [...text.matchAll(STYLES)].map(([, name = '']) => name);
  const sheets = await Promise.all(names.map((name) => readFile(join(path, '..', name), 'utf8').catch(() => '')));
  const styles = new Map(names.map((name, at) => [name, sheets[at] ?? '']));
  return documentOf(
    'text/html',
    text.replace(STYLES, (_, name: string) => `<style>${styles.get(name)}</style>`),
  );
}
const plain = async (path: string) => documentOf('text/plain', await readFile(path));

/** Gives the last whole lines of a log. */
async function log(path: string): Promise<Document> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const start = Math.max(0, size - LOG_LENGTH);
    const { buffer, bytesRead } = await file.read(Buffer.alloc(size - start), 0, size - start, start);
    const end = buffer.subarray(0, bytesRead);
    return documentOf('text/plain', start > 0 ? end.subarray(end.indexOf(10) + 1) : end, start > 0);
  } finally {
    await file.close();
  }
}

async function entryOf({ path, read, ...item }: Item): Promise<LibraryEntry[]> {
  const found = await stat(path).catch(() => undefined);
  if (!found?.isFile()) return [];
  const about = { ...item, at: seconds(found.mtimeMs), bytes: found.size, readable: read !== undefined };
  return [{ ...about, ...(read && { read: () => read(path) }) }];
}

const backup = ({ id, name, summary }: WholeBackup): LibraryEntry => ({
  id,
  name,
  category: 'Sicherungen',
  at: seconds(summary.at),
  bytes: summary.bytes,
  readable: false,
});

/** Gives the library with the newest entry first. */
export async function libraryOf(
  { folder, publishing }: Pick<Ground, 'folder' | 'publishing'>,
  backups: readonly WholeBackup[],
): Promise<LibraryEntry[]> {
  const served = (file: string) => join(publishing.site.folderFor(file, '') ?? join(folder, 'none'), file);
  const items: Item[] = [
    { id: 'guide', name: 'Anleitung', category: 'Dokumente', path: served('ANLEITUNG.html'), read: page },
    { id: 'licences', name: 'Lizenzen', category: 'Dokumente', path: served('licences.txt'), read: plain },
    {
      id: 'backup-log',
      name: 'Sicherungsprotokoll',
      category: 'Protokolle',
      path: join(folder, BACKUP_LOG),
      read: log,
    },
    { id: 'database', name: 'server.sqlite', category: 'Datenbanken', path: join(folder, 'server.sqlite') },
  ];
  const files = await Promise.all(items.map(entryOf));
  return [...files.flat(), ...backups.map(backup)].toSorted((one, other) => other.at - one.at);
}
