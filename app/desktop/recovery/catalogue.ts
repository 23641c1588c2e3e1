// What somebody may choose to go on with: the profiles that are there, and proven copies from earlier recoveries.
import { isAbsolute, join, resolve } from 'node:path';
import { entryAt, listFolder } from '../../../platform/files/folders.ts';
import type { Catalogue, CatalogueItem } from '../../shared/recovery/repair-window.ts';
import { UserError } from '../../shared/user-error.ts';
import { BASE } from '../settings/recovery-lock.ts';
import { isReadable } from '../settings/settings-store.ts';
import { ordinaryFolder, tree } from './profile-tree.ts';
import { isRun, KEYS, NAMES, type ProfileKey, readRun } from './receipts.ts';

const MOST_RUNS = 5;

/** The folder that holds the profiles. */
export function baseFolder(appData: unknown): string {
  if (typeof appData !== 'string' || !isAbsolute(appData)) throw new UserError('Ungültiger Profil-Basisordner.');
  const base = resolve(appData);
  ordinaryFolder(base);
  return base;
}

export function catalogue(appData: string): Catalogue {
  const base = baseFolder(appData);
  const backupDirectory = join(base, BASE);
  const profiles = KEYS.flatMap((key) => profileItem(key, join(base, NAMES[key])) ?? []);
  return { items: [...profiles, ...backups(backupDirectory)], backupDirectory };
}

function profileItem(key: ProfileKey, directory: string): CatalogueItem | undefined {
  const entry = entryAt(directory);
  if (!entry) return undefined;
  ordinaryFolder(directory);
  if (listFolder(directory).length === 0) return undefined;
  const settings = entryAt(join(directory, 'settings.json'));
  if (settings && settings.kind !== 'file') {
    throw new UserError('Eine Verknüpfung oder ein ungewöhnlicher Dateityp verhindert die sichere Reparatur.');
  }
  const { files, bytes } = tree(directory);
  return {
    id: key,
    label: NAMES[key],
    directory,
    settings: settings !== undefined && settings.size > 0,
    ...(!isReadable(join(directory, 'settings.json')) && { damaged: true }),
    lastModified: new Date(entry.changedAt).toISOString(),
    backup: false,
    files: files.length,
    bytes,
  };
}

/** The proven copies of the newest runs. A run that broke off, or kept nothing, takes no good one's place. */
function backups(folder: string): CatalogueItem[] {
  if (!entryAt(folder)) return [];
  ordinaryFolder(folder);
  const items: CatalogueItem[] = [];
  let runs = 0;
  for (const session of listFolder(folder).filter(isRun).sort().reverse()) {
    const found = copiesOf(folder, session);
    if (found.length === 0) continue;
    items.push(...found);
    if (++runs === MOST_RUNS) break;
  }
  return items;
}

function copiesOf(folder: string, session: string): CatalogueItem[] {
  const items: CatalogueItem[] = [];
  try {
    const { receipt, directoryOf } = readRun(folder, session);
    for (const copy of receipt.profiles) {
      const { key, files, bytes, sha256 } = copy;
      const directory = directoryOf(copy);
      ordinaryFolder(directory);
      const id = `backup:${session}:${key}`;
      const label = `${NAMES[key]} · verifizierte Sicherung`;
      items.push({ id, label, directory, lastModified: receipt.at, backup: true, files, bytes, sha256 });
    }
  } catch {
    // A run without a sound receipt stays on the disk, and is never offered as proven.
  }
  return items;
}
