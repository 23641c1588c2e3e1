// Looks at what updates left on the disk, and clears away what can be loaded again. Nothing personal lies there.
import { join } from 'node:path';
import { ensureFolder, entryAt, fingerprint, listFolder } from '../../../platform/files/folders.ts';
import { readRegularFile } from '../../../platform/files/read-regular.ts';
import { removePatiently, writeFileSafely } from '../../../platform/files/safe-write.ts';
import type { UpdateState } from '../../shared/app-state.ts';
import { isRecord, recordIn } from '../../shared/is-record.ts';
import type { Text } from '../../shared/texts/sources.ts';
import { HANDOFF_PHASES, type ReceiptSummary, type RepairReport } from '../../shared/updates/repair-report.ts';
import { UserError } from '../../shared/user-error.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { isFailedPhase, isUpdateCode, PREPARATION_FAILED } from './failure-names.ts';
import { RECEIPT } from './handoff-attempt.ts';
import { workerFile } from './native-update-worker.ts';

const MOST_NAMES = 400;
const LARGEST_RECEIPT = 2048;
const EVENTS = 'repair-events.json';
const LARGEST_EVENTS = 32_768;
const MOST_EVENTS = 32;

const PARTIAL = /^Tivora-Setup-\d+\.\d+\.\d+\.exe\.[0-9a-f]{64}\.part$/;

/** A request that carries nothing. */
export const noPayload = (value: unknown): boolean =>
  value === undefined || value === null || (isRecord(value) && Object.keys(value).length === 0);

/** The check for requests that take no parameters. One that carries some was meant for something else. */
export const emptyOr =
  (refusal: Text) =>
  (value: unknown): undefined => {
    if (!noPayload(value)) throw new UserError(refusal);
  };

interface Inventory {
  readonly folder: string;
  /** Regular files alone, in the order of their names. */
  readonly files: readonly { readonly path: string; readonly name: string; readonly print: string }[];
  readonly complete: boolean;
}

function takeInventory(root: string): Inventory {
  const folder = join(root, 'updates');
  const entry = entryAt(folder);
  if (entry && entry.kind !== 'folder') throw new UserError('Der Updateordner ist nicht sicher zugänglich.');
  const names = entry ? listFolder(folder).sort() : [];
  const files = names.slice(0, MOST_NAMES).flatMap((name) => {
    const path = join(folder, name);
    const print = fingerprint(path);
    return print === undefined ? [] : [{ path, name, print }];
  });
  return { folder, files, complete: names.length <= MOST_NAMES };
}

function readReceipt(path: string): ReceiptSummary | undefined {
  let receipt: Readonly<Record<string, unknown>> | undefined;
  try {
    receipt = recordIn(readRegularFile(path, LARGEST_RECEIPT).toString());
  } catch {
    return undefined;
  }
  const { schema, parentId, at, stage, worker, installerExitCode } = receipt ?? {};
  const phase = HANDOFF_PHASES.find((known) => known === receipt?.phase);
  if (schema !== 1 || !phase || !Number.isSafeInteger(parentId)) return undefined;
  if (typeof at !== 'string' || !/^\d{4}-\d\d-\d\dT/.test(at) || Number.isNaN(Date.parse(at))) return undefined;
  return {
    phase,
    stage: typeof stage === 'string' && /^[a-z-]{1,60}$/.test(stage) ? stage : 'unknown',
    at,
    worker: worker === 'native-v1' ? worker : 'powershell-v1',
    ...(Number.isSafeInteger(installerExitCode) ? { installerExitCode: installerExitCode as number } : {}),
  };
}

function isIntact(worker: string): boolean {
  try {
    return workerFile(worker) !== '';
  } catch {
    return false;
  }
}

export interface Inspected {
  /** The profile folder. */
  readonly root: string;
  /** The folder with the program that installs updates. */
  readonly worker: string;
  readonly version: string;
  readonly build: number;
  readonly failure: AppSettings['updateFailure'];
  readonly update?: Pick<UpdateState, 'status' | 'phase'>;
}

export function inspect({ root, worker, version, build, failure, update }: Inspected): RepairReport {
  const { files, complete } = takeInventory(root);
  const receipts = files.flatMap(({ name, path }) => (RECEIPT.test(name) ? (readReceipt(path) ?? []) : []));
  // If two receipts have the same time, the first one stays the first.
  receipts.sort((one, other) => Date.parse(other.at) - Date.parse(one.at));
  const { build: failedBuild, code, failedPhase } = failure ?? {};
  return {
    schema: 1,
    at: Math.floor(Date.now() / 1000),
    version,
    build,
    helper: isIntact(worker) ? 'verified' : 'unavailable',
    partialDownloads: files.filter(({ name }) => PARTIAL.test(name)).length,
    inventoryComplete: complete,
    lastReceipt: receipts[0] ?? null,
    failure:
      typeof failedBuild === 'number' && Number.isSafeInteger(failedBuild)
        ? {
            build: failedBuild,
            code: isUpdateCode(code) ? code : PREPARATION_FAILED,
            phase: isFailedPhase(failedPhase) ? failedPhase : 'unknown',
          }
        : null,
    update: { status: (update?.status || 'idle').slice(0, 40), phase: (update?.phase ?? '').slice(0, 60) },
    profileDataTouched: false,
    kernelRollback: false,
  };
}

/** Removes downloads that broke off. */
export function clearPartial(root: string): { readonly removed: number; readonly bytes: number } {
  const { files, complete } = takeInventory(root);
  if (!complete) throw new UserError('Zu viele temporäre Updatedateien; bitte den Befund prüfen lassen.');
  let removed = 0;
  let bytes = 0;
  for (const { name, path, print } of files) {
    if (!PARTIAL.test(name)) continue;
    const size = entryAt(path)?.size ?? 0;
    if (fingerprint(path) !== print) throw new UserError('Eine temporäre Updatedatei wurde parallel geändert.');
    removePatiently(path);
    removed++;
    bytes += size;
  }
  return { removed, bytes };
}

export interface RepairEvent {
  /** Unix seconds. */
  readonly at: number;
  readonly operation: 'inspect' | 'prepare' | 'retry' | 'ui-rollback';
  readonly result: 'ok' | 'failed';
  readonly build?: number;
  readonly removed?: number;
  readonly code?: string;
}

function knownEvents(folder: string): readonly unknown[] {
  const path = join(folder, EVENTS);
  if (!entryAt(path)) return [];
  let text: string;
  try {
    text = readRegularFile(path, LARGEST_EVENTS).toString();
  } catch (cause) {
    throw new UserError('Reparaturnachweis ist nicht sicher lesbar.', { cause });
  }
  const record = recordIn(text);
  return record?.schema === 1 && Array.isArray(record.events) ? record.events : [];
}

export function record(
  root: string,
  event: Pick<RepairEvent, 'operation'> & {
    readonly ok: boolean;
    readonly build?: number | undefined;
    readonly removed?: number;
    readonly code?: string | undefined;
  },
): RepairEvent {
  const { operation, ok, build, removed, code } = event;
  const folder = join(root, 'updates');
  const storedEvent: RepairEvent = {
    at: Math.floor(Date.now() / 1000),
    operation,
    result: ok ? 'ok' : 'failed',
    ...(build !== undefined && { build }),
    ...(removed !== undefined && { removed }),
    ...(isUpdateCode(code) && { code }),
  };
  takeInventory(root);
  ensureFolder(folder);
  const events = [...knownEvents(folder).slice(1 - MOST_EVENTS), storedEvent];
  writeFileSafely(join(folder, EVENTS), JSON.stringify({ schema: 1, events }));
  return storedEvent;
}
