// The interface bundles of a profile, and which one this start shows.
//
//   staged ──next start──▶ booting ──page reports ready──▶ active ──newer one boots──▶ previous
//                             └──next start without that report──▶ back to the previous one
import { randomUUID } from 'node:crypto';
import { dirname, join } from 'node:path';
import { sha256 } from '../../../platform/files/digest.ts';
import { ensureFolder, entryAt, listFolder, removeFolder } from '../../../platform/files/folders.ts';
import { readRegularFile } from '../../../platform/files/read-regular.ts';
import { renamePatiently, writeFileSafely } from '../../../platform/files/safe-write.ts';
import { isRecord } from '../../shared/is-record.ts';
import { BUNDLE_LIMITS } from '../../shared/updates/bundle-rules.ts';
import { type CheckedBundle, validate } from './bundle-check.ts';
import type { SignedEnvelope } from './signed-envelope.ts';

interface BundleState {
  /** The highest revision ever staged: only newer ones come after it. */
  readonly floor: number;
  readonly active: number | null;
  readonly previous: number | null;
  readonly pending: number | null;
  readonly booting: number | null;
}

const NOTHING: BundleState = { floor: 0, active: null, previous: null, pending: null, booting: null };
/** An envelope is Base64 of its payload, and a little more. */
const ENVELOPE_LIMIT = Math.ceil(BUNDLE_LIMITS.payload * 1.4);

export interface BundleStore {
  /** The folder whose pages this run shows. */
  readonly folder: string;
  /** What the next start will show; null stands for the installed pages. */
  readonly active: number | null;
  confirm(): void;
  /** True when a bundle was shown until now. */
  rollback(): boolean;
  stage(envelope: SignedEnvelope): void;
  /** Removes the bundles that no start will show again. */
  cleanUp(): void;
}

export interface BundleStoreOptions {
  readonly root: string;
  readonly installed: string;
  readonly key: string;
  readonly core: string;
}

export function manager({ root, installed, key, core }: BundleStoreOptions): BundleStore {
  const stateFile = join(root, 'state.json');
  const folderOf = (revision: number) => join(root, String(revision));
  let state = readState(stateFile);
  const change = (next: Partial<BundleState>) => {
    const changed = { ...state, ...next };
    ensureFolder(root);
    writeFileSafely(stateFile, JSON.stringify(changed));
    // The new state holds only once it is written, so that a change that failed can be tried again.
    state = changed;
  };

  function check(revision: number): CheckedBundle {
    const text = readRegularFile(join(folderOf(revision), 'bundle.json'), ENVELOPE_LIMIT).toString('utf8');
    return validate(JSON.parse(text), { key, core, floor: 0 });
  }
  /** Every file is compared with what was signed, at every start. */
  function isUsable(revision: number | null): revision is number {
    if (revision === null) return false;
    try {
      const bundle = check(revision);
      if (bundle.revision !== revision) return false;
      for (const [path, signed] of bundle.files) {
        const file = readRegularFile(join(folderOf(revision), path), signed.length);
        if (sha256(file) !== sha256(signed)) return false;
      }
      return true;
    } catch {
      return false;
    }
  }

  if (state.booting !== null) change({ active: state.previous, pending: null, booting: null });
  else if (state.pending !== null) {
    change({ previous: state.active, active: state.pending, pending: null, booting: state.pending });
  }
  if (!isUsable(state.active) && (state.active !== null || state.booting !== null))
    change({ active: null, booting: null });
  let shownRevision = state.active;

  return {
    get folder() {
      return shownRevision === null ? installed : folderOf(shownRevision);
    },
    get active() {
      return state.active;
    },
    confirm() {
      if (state.booting !== null) change({ booting: null });
    },
    rollback() {
      const wasBundle = shownRevision !== null;
      const target = state.previous !== state.active && isUsable(state.previous) ? state.previous : null;
      // There is nothing to go back to. The bundle that waits for the next start may help, so it stays.
      if (target === state.active) return wasBundle;
      change({ active: target, previous: null, pending: null, booting: null });
      shownRevision = target;
      return wasBundle;
    },
    stage(envelope) {
      const { revision, files } = validate(envelope, { key, core, floor: state.floor });
      // The bundle is written beside its place first: a power cut leaves a leftover, never half of it under its name.
      ensureFolder(root);
      for (const name of listFolder(root)) if (name.endsWith('.staging')) removeFolder(join(root, name));
      const staging = join(root, `${randomUUID()}.staging`);
      try {
        for (const [path, bytes] of files) {
          ensureFolder(dirname(join(staging, path)));
          writeFileSafely(join(staging, path), bytes);
        }
        writeFileSafely(join(staging, 'bundle.json'), JSON.stringify(envelope));
        // No bundle above the floor was ever staged to its end, so a folder with this name is a leftover.
        if (entryAt(folderOf(revision))) removeFolder(folderOf(revision));
        renamePatiently(staging, folderOf(revision));
      } catch (error) {
        removeFolder(staging);
        throw error;
      }
      change({ floor: revision, pending: revision });
    },
    cleanUp() {
      if (!entryAt(root)) return;
      const kept = [shownRevision, state.active, state.previous, state.pending, state.booting].map(String);
      for (const name of listFolder(root)) {
        if (/^\d+$/.test(name) && !kept.includes(name)) removeFolder(join(root, name));
      }
    },
  };
}

function readState(file: string): BundleState {
  try {
    const storedState: unknown = JSON.parse(readRegularFile(file, 10_000).toString('utf8'));
    if (!isRecord(storedState)) return NOTHING;
    const revision = (value: unknown) => (Number.isSafeInteger(value) ? (value as number) : null);
    return {
      floor: revision(storedState.floor) ?? 0,
      active: revision(storedState.active),
      previous: revision(storedState.previous),
      pending: revision(storedState.pending),
      booting: revision(storedState.booting),
    };
  } catch {
    return NOTHING;
  }
}
