// Unsent texts, one sealed file each, so that windows that save at the same moment never cover each other's work.
// Nothing is ever stored in the clear: without the system's secret storage there is no vault.
import { join } from 'node:path';
import { ensureFolder, entryAt, listFolder, removeFolder } from '../../../platform/files/folders.ts';
import { readRegularFile } from '../../../platform/files/read-regular.ts';
import { writeFileSafely } from '../../../platform/files/safe-write.ts';
import type { Secrets } from '../../../platform/system/system.ts';
import { isRecord } from '../../shared/is-record.ts';
import type { DraftItem } from '../../shared/requests.ts';
import { sha256 } from '../../shared/sha256.ts';
import { UserError } from '../../shared/user-error.ts';
import { MOST_DRAFTS } from '../../shared/workspace/words-draft.ts';

const KEY_LENGTH = 240;
const RECORD_SIZE = 2 * 1024 * 1024;
const FILE_SIZE = 2 * RECORD_SIZE;
const LIFETIME = 30 * 24 * 60 * 60 * 1000;

export interface DraftVault {
  /** The owner's drafts, newest first. A damaged file is passed over and stays. */
  list(owner: string): DraftItem[];
  read(owner: string, key: string): DraftItem | undefined;
  /** Drafts that got too old while the app runs, and that nobody has written, sent or deleted since. */
  ended(owner: string): string[];
  /** A value of null deletes the draft. A new one is refused where the owner has as many as `most`. */
  write(owner: string, item: { readonly key: unknown; readonly value: unknown }, most?: number): void;
}

export interface WrittenDrafts {
  /** Tells which drafts were written since this was last called. Their times don't: somebody may have set the clock. */
  takeWritten(): (owner: string, key: string) => boolean;
}

const isKey = (key: unknown): key is string => typeof key === 'string' && key.length > 0 && key.length <= KEY_LENGTH;

export function createDraftVault(
  directory: string,
  crypto: Secrets,
  now: () => number = Date.now,
): DraftVault & WrittenDrafts {
  const folderOf = (owner: string) => join(directory, sha256(owner));
  const fileOf = (owner: string, key: string) => join(folderOf(owner), `${sha256(key)}.draft`);
  let written = new Set<string>();
  /** By file: the keys of drafts that got too old. */
  const ended = new Map<string, string>();

  function list(owner: string): DraftItem[] {
    const folder = folderOf(owner);
    if (!crypto.available() || !entryAt(folder)) return [];
    return listFolder(folder)
      .filter((name) => /^[0-9a-f]{64}\.draft$/.test(name))
      .map((name) => readDraft(join(folder, name)))
      .filter((item) => item !== undefined)
      .sort((one, other) => other.at - one.at);
  }

  function readDraft(file: string): DraftItem | undefined {
    let item: unknown;
    try {
      item = JSON.parse(crypto.unseal(readRegularFile(file, FILE_SIZE)));
    } catch {
      return undefined;
    }
    if (!isRecord(item)) return undefined;
    const { key, value, at } = item;
    if (isKey(key) && now() - Number(at) <= LIFETIME) return { key, value, at: Number(at) };
    if (isKey(key)) ended.set(file, key);
    removeQuietly(file);
    return undefined;
  }

  return {
    list,
    read(owner, key) {
      const file = fileOf(owner, key);
      return crypto.available() && entryAt(file) ? readDraft(file) : undefined;
    },
    ended: (owner) => [...ended].flatMap(([file, key]) => (file === fileOf(owner, key) ? [key] : [])),
    write(owner, { key, value }, most = MOST_DRAFTS) {
      if (!crypto.available()) throw new UserError('Windows kann Entwürfe gerade nicht sicher speichern.');
      if (!isKey(key)) throw new UserError('Ungültiger Entwurf.');
      const file = fileOf(owner, key);
      ended.delete(file);
      if (value === null) {
        removeFolder(file);
        return;
      }
      const record = JSON.stringify({ key, value, at: now() });
      if (Buffer.byteLength(record) > RECORD_SIZE) throw new UserError('Der Entwurf ist zu groß.');
      if (!entryAt(file) && list(owner).length >= most) {
        throw new UserError('Bitte zuerst ältere Entwürfe löschen.');
      }
      ensureFolder(folderOf(owner));
      writeFileSafely(file, crypto.seal(record));
      written.add(file);
    },
    takeWritten() {
      const files = written;
      written = new Set();
      return (owner, key) => files.has(fileOf(owner, key));
    },
  };
}

function removeQuietly(file: string): void {
  try {
    removeFolder(file);
  } catch {
    // The next listing tries again.
  }
}
