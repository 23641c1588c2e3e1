// The states of the web pages that were published, and the record of each publication, as operators find them among the
// backups. Only the pages may be fetched: everybody has seen them.
import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { join } from 'node:path';
import { number } from '../../../app/shared/console/formats.ts';
import { CONSOLE_HOSTS } from '../../../app/shared/console/served.ts';
import {
  BACKUP_DOWNLOADS,
  type BackupInventoryEntry,
  type RecoveryPreparation,
} from '../../../app/shared/console/storage-actions.ts';
import { attachment } from '../../attachment.ts';
import { type Ground, type OpenEndpoint, Refused } from '../../endpoint.ts';
import { openFileThread } from '../../publishing/file-thread.ts';
import { type PageState, siteLabel } from '../../publishing/states.ts';
import { seconds } from '../../seconds.ts';
import { type ZipEntry, zip, zipLength } from '../../zip.ts';

type Publishing = Pick<Ground, 'publishing'>;

export const nameOf = ({ id, published }: PageState): string => `tivora-seiten-${published?.version ?? id}.zip`;

export function projectsOf({ publishing: { states } }: Publishing): BackupInventoryEntry[] {
  const served = states.served();
  return states.history().map((state) => {
    const sizes = Object.values(state.files).map(({ size }) => size);
    const { published } = state;
    return {
      id: state.id,
      name: nameOf(state),
      kind: 'project',
      at: seconds(published?.at ?? state.point),
      bytes: sizes.reduce((sum, size) => sum + size, 0),
      files: sizes.length,
      ...(published ? { version: siteLabel(published.version) } : { draft: true }),
      ...(state.id === served?.id && { current: true }),
    };
  });
}

/** The record of a publication has this before its id, as the state itself has the same id. */
const RECORD = 'publication-';

export function releasesOf({ publishing: { publication } }: Publishing): BackupInventoryEntry[] {
  return publication.all().map(({ id = '', version = '', started = 0, transfer }) => ({
    id: `${RECORD}${id}`,
    name: `Veröffentlichung ${siteLabel(version)}`,
    kind: 'release',
    at: started,
    bytes: null,
    files: transfer?.filesTotal ?? 0,
    version: siteLabel(version),
  }));
}

const TO_PROJECT = [
  'Unter „Entwicklung & Vorschau“ diesen Stand als Wiederherstellungspunkt wählen. Er wird zum Arbeitsstand; öffentlich ändert sich noch nichts.',
  'Den Arbeitsstand ansehen, freigeben und veröffentlichen.',
];
const TO_RELEASE = [
  'Unter „Entwicklung & Vorschau“ steht, ob diese Veröffentlichung noch offen ist. Eine unterbrochene geht dort auf Knopfdruck weiter und prüft vorher jede Datei.',
  'Ist sie abgeschlossen, führt der Wiederherstellungspunkt mit derselben Version zu ihren Seiten zurück.',
];

const packed = (folder: string, { files }: Pick<PageState, 'files'>): ZipEntry[] =>
  Object.entries(files).map(([name, { size }]) => ({ name, size, read: () => createReadStream(join(folder, name)) }));

/** Gives the checksum of the very file that is downloaded. */
async function checksumOf(entries: readonly ZipEntry[]): Promise<string> {
  const hash = createHash('sha256');
  for await (const part of zip(entries)) hash.update(part);
  return hash.digest('hex');
}

/** Gives nothing for an id that is neither a state's nor a publication's. */
export function createPageRecovery(ground: Publishing): (id: string) => Promise<RecoveryPreparation | undefined> {
  const { states } = ground.publishing;
  return async (id) => {
    const entry = [...projectsOf(ground), ...releasesOf(ground)].find((each) => each.id === id);
    if (!entry) return undefined;
    const { name, bytes, at, kind } = entry;
    const backup = { name, bytes, at, kind };
    const state = states.find(id);
    if (!state) {
      const note = 'Ein Protokoll enthält keine Seiten, die sich prüfen ließen';
      return { backup, verification: { state: 'preparation-required', note }, steps: TO_RELEASE };
    }
    const thread = openFileThread();
    const { wrong } = await thread
      .work({ kind: 'check', folder: states.folderOf(id), files: state.files })
      .finally(thread.close);
    const isWhole = wrong.length === 0;
    const note = isWhole
      ? `${number(entry.files)} Dateien sind unverändert`
      : `${number(wrong.length)} von ${number(entry.files)} Dateien ${wrong.length === 1 ? 'weicht' : 'weichen'} ab`;
    return {
      backup,
      verification: isWhole
        ? { state: 'verified', note, sha256: await checksumOf(packed(states.folderOf(id), state)) }
        : { state: 'mismatch', note },
      downloadPath: `${BACKUP_DOWNLOADS}${state.digest}`,
      steps: TO_PROJECT,
    };
  };
}

const PLACE = new RegExp(`^${BACKUP_DOWNLOADS}([0-9a-f]{64})$`);

export const openPageDownloads: OpenEndpoint = ({ operators, publishing: { states } }) => ({
  path: BACKUP_DOWNLOADS,
  hosts: CONSOLE_HOSTS,
  limit: 0,
  answer({ method, url, ...request }) {
    operators.reader(request, 'admin-storage-recovery');
    const [, digest] = PLACE.exec(url.pathname) ?? [];
    const state = method === 'GET' && states.history().find((each) => each.digest === digest);
    if (!state) throw Refused.of('Diese Sicherung gibt es nicht mehr.', 404);
    const entries = packed(states.folderOf(state.id), state);
    const headers = { ...attachment(nameOf(state), 'application/zip'), 'Content-Length': String(zipLength(entries)) };
    return { headers, body: zip(entries), onlyRead: true };
  },
});
