// Makes the profile that somebody chose the one that the app starts with. Nothing is merged, and nothing of theirs is
// deleted: first everything is copied and proven, only then do folders move.
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { entryAt, freeSpace, listFolder } from '../../../platform/files/folders.ts';
import { flushFolder, type Writing, writing } from '../../../platform/files/safe-write.ts';
import type { InspectProcess } from '../../../platform/system/processes.ts';
import type { CatalogueItem, Recovered } from '../../shared/recovery/repair-window.ts';
import { UserError } from '../../shared/user-error.ts';
import { BASE } from '../settings/recovery-lock.ts';
import { beginAnew } from '../settings/settings-store.ts';
import { baseFolder, catalogue } from './catalogue.ts';
import { exchange } from './exchange.ts';
import { takeLock } from './own-lock.ts';
import { copyTree, type HashedTree, hashTree, ordinaryFolder } from './profile-tree.ts';
import type { OnProgress } from './progress.ts';
import { KEYS, NAMES, type ProfileKey, runName, writeReceipt } from './receipts.ts';

/** How much of the disk has to stay free beside all copies, in bytes. */
const ROOM = 67_108_864;
const STAGING = 'Tivora-Recovery-Staging-';

export interface RecoverOptions {
  /** The folder that holds the profiles. */
  readonly appData: string;
  /** The `id` of an item in the catalogue. */
  readonly choice: string;
  /** True when no other app runs; mostly it fails otherwise, and says why. */
  canMigrate(): boolean;
  /** Leaves a folder to its user alone. */
  secure(folder: string): void;
  /** Fails where the paths don't lead to the real folders. */
  context(base: string): void;
  readonly inspect: InspectProcess;
  readonly progress?: OnProgress;
  readonly freeBytes?: number;
}

/** A profile that was there when the run began. */
export interface FoundProfile {
  readonly key: ProfileKey;
  readonly folder: string;
  readonly tree: HashedTree;
}

export function recover(options: RecoverOptions, io: Writing = writing): Recovered {
  const { secure, context, inspect, progress } = options;
  const base = baseFolder(options.appData);
  if (options.canMigrate() !== true) {
    throw new UserError('Laufende App-Prozesse konnten nicht ausgeschlossen werden.');
  }
  context(base);
  const store = join(base, BASE);
  if (!entryAt(store)) io.mkdirSync(store, { mode: 0o700 });
  ordinaryFolder(store);
  secure(store);

  const lock = takeLock(base, inspect, io);
  // Copies that an earlier run left behind may take the very room that this one needs.
  removeStagings(base, io);
  const giveUp = () => {
    removeStagings(base, io);
    lock.giveUp();
  };
  const prepared = (() => {
    try {
      const ready = prepare(base, options, io);
      lock.switching();
      return ready;
    } catch (error) {
      giveUp();
      throw error;
    }
  })();
  const { profiles, chosen, staging, run } = prepared;
  const directory = join(base, NAMES.current);
  exchange({ profiles, staging, directory, originals: join(run, 'originals') }, giveUp, io);

  // From here on only a proven profile lets anybody start.
  const adopted = prove(directory, chosen, progress);
  for (const folder of [base, join(run, 'originals')]) flushFolder(folder, io);
  lock.succeeded();
  beginAnew(join(directory, 'settings.json'), io);
  const { files, bytes, sha256 } = adopted;
  const kept = { merged: false, originalsRetained: true } as const;
  return { ok: true, directory, backupDirectory: run, files: files.length, bytes, sha256, ...kept };
}

/** Copies everything that is there, and what was chosen once more. No profile is touched. */
function prepare(base: string, options: RecoverOptions, io: Writing) {
  const { choice, progress, secure } = options;
  const item = catalogue(base).items.find(({ id }) => id === choice);
  if (!item) throw new UserError('Bitte ausdrücklich eines der angezeigten Profile auswählen.');
  const profiles = KEYS.flatMap((key): FoundProfile[] => {
    const folder = join(base, NAMES[key]);
    if (!entryAt(folder)) return [];
    return [{ key, folder, tree: hashTree(folder, progress, `Original ${NAMES[key]} prüfen`) }];
  });
  const chosen = profiles.find(({ key }) => key === choice)?.tree ?? hashBackup(item, progress);

  const needed = [chosen, ...profiles.map(({ tree }) => tree)].reduce((sum, { bytes }) => sum + bytes, ROOM);
  if ((options.freeBytes ?? freeSpace(base)) < needed) {
    throw new UserError('Zu wenig freier Speicher für getrennte geprüfte Sicherungen und die vollständige Übernahme.');
  }

  const session = runName(Date.now(), randomUUID());
  const run = join(base, BASE, session);
  io.mkdirSync(run, { mode: 0o700 });
  secure(run);
  for (const part of ['copies', 'originals']) io.mkdirSync(join(run, part), { mode: 0o700 });
  const copies = profiles.map(({ key, folder, tree }) => {
    const stage = `Sicherung ${NAMES[key]}`;
    const copy = copyTree(folder, join(run, 'copies', key), tree, { onProgress: progress, stage, io });
    return { key, files: copy.files.length, bytes: copy.bytes, sha256: copy.sha256 };
  });
  for (const folder of [join(run, 'copies'), join(base, BASE)]) flushFolder(folder, io);
  writeReceipt(run, { session, profiles: copies }, io);

  const staging = join(base, `${STAGING}${randomUUID()}`);
  const stage = 'Gewähltes Profil vorbereiten';
  copyTree(item.directory, staging, chosen, { onProgress: progress, stage, secure, io });

  for (const { folder, tree } of profiles) {
    if (hashTree(folder, progress, 'Original erneut prüfen').sha256 !== tree.sha256) {
      throw new UserError('Ein Original wurde während der Sicherung verändert. Es wurde nichts übernommen.');
    }
  }
  const again = hashTree(item.directory, progress, 'Auswahl erneut prüfen');
  if (again.sha256 !== chosen.sha256 || options.canMigrate() !== true) {
    throw new UserError('Die sichere Übernahme wurde angehalten.');
  }
  return { profiles, chosen, staging, run };
}

function hashBackup({ directory, sha256 }: CatalogueItem, progress?: OnProgress): HashedTree {
  const found = hashTree(directory, progress, 'Ausgewählte Sicherung prüfen');
  if (found.sha256 !== sha256) {
    throw new UserError('Die gewählte Sicherung wurde verändert und wird nicht verwendet.');
  }
  return found;
}

function prove(directory: string, chosen: HashedTree, progress?: OnProgress): HashedTree {
  let cause: unknown;
  try {
    const adopted = hashTree(directory, progress, 'Übernommenes Profil prüfen');
    if (adopted.sha256 === chosen.sha256) return adopted;
  } catch (error) {
    cause = error;
  }
  throw new UserError(
    'Abschlussprüfung fehlgeschlagen. Bitte nicht normal starten, sondern die Profilreparatur erneut öffnen. Die Sicherungen bleiben erhalten.',
    { cause },
  );
}

/** Removes copies that were made ready and never used. What they were made of lies in the folders of their runs. */
function removeStagings(base: string, io: Writing): void {
  const isStaging = (name: string) => name.startsWith(STAGING) && /^[0-9a-f-]{36}$/.test(name.slice(STAGING.length));
  try {
    for (const name of listFolder(base).filter(isStaging)) {
      const folder = join(base, name);
      if (entryAt(folder)?.kind === 'folder') io.rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
    }
  } catch {
    // The next run tries again.
  }
}
