// How far a publication is, from the record that the server gives of it. Nothing is asked here, and no clock is read
// where the caller knows the server's.
import { isNumber, oneDigit, percent as percentage } from './formats.ts';
import {
  PUBLICATION_STAGES,
  PUBLISHED_AREAS,
  type PublicationProgress,
  type AreaProgress as ReportedArea,
  type TransferCount,
} from './publication-progress.ts';

/** After so many seconds without a word, a worker may have stopped. */
export const SILENT_FOR = 20;
const ENDED = ['complete', 'failed', 'interrupted', 'stopped'];

export type WorkerStatus = 'complete' | 'failed' | 'unknown' | 'queued' | 'active' | 'interrupted' | 'stopped';

export interface Step {
  readonly id: string;
  readonly label: string;
  readonly state: 'done' | 'active' | 'current' | 'waiting';
  readonly percent: number | null;
}

/** Counts that can be relied on; what is done is there only where it is confirmed. */
export type Transfer = { readonly filesTotal: number; readonly bytesTotal: number } & (
  | { readonly known: true; readonly filesDone: number; readonly bytesDone: number }
  | { readonly known: false }
);

export interface AreaStage {
  readonly phase?: string;
  readonly filesDone: number;
  readonly filesTotal: number;
}

export interface AreaProgress {
  readonly id: string;
  readonly label: string;
  readonly changed: boolean;
  readonly percent: number | null;
  readonly transfer: Transfer | null;
  readonly stage: AreaStage | null;
}

export interface ProgressModel {
  /** The percentage of the data that is through. */
  readonly percent: number | null;
  readonly percentText: string;
  /** The percentage of the whole publication. */
  readonly overall: number | null;
  readonly steps: readonly Step[];
  readonly worker: WorkerStatus;
  readonly stagePercent: number | null;
  readonly stagePercentText: string;
  /** How many seconds it has taken. */
  readonly elapsed: number | null;
  /** Seconds since the last progress. */
  readonly age: number;
  /** The place of the current stage in its list; -1 for none. */
  readonly index: number;
  readonly complete: boolean;
  readonly attention: boolean;
  readonly label: string;
  readonly elapsedText: string;
  readonly ageText: string;
  readonly transfer: Transfer | null;
  readonly areas: readonly AreaProgress[];
}

export { percentage };
export const megabytes = (bytes: number): string => `${oneDigit.format(bytes / 1e6)} MB`;

const MINUTE = 60;
export function duration(seconds: number): string {
  const whole = Math.floor(seconds);
  return whole < MINUTE ? `${whole} Sek.` : `${Math.floor(whole / MINUTE)} Min. ${whole % MINUTE} Sek.`;
}

const isWhole = (value: unknown): value is number => Number.isInteger(value);
const isCount = (value: unknown): value is number => isWhole(value) && value >= 0;
const within = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value));
const toTenths = (value: number) => Math.round(value * 10) / 10;
const shareOf = (done: number, total: number) => within(done / total, 0, 1) * 100;

function normalised(count: TransferCount | undefined): Transfer | null {
  const { known, filesDone, filesTotal, bytesDone, bytesTotal } = count ?? {};
  if (!isCount(filesTotal) || !isNumber(bytesTotal) || bytesTotal < 0) return null;
  if (known !== true || !isWhole(filesDone) || !isNumber(bytesDone)) return { known: false, filesTotal, bytesTotal };
  return {
    known,
    filesDone: within(filesDone, 0, filesTotal),
    filesTotal,
    bytesDone: within(bytesDone, 0, bytesTotal),
    bytesTotal,
  };
}

/** Takes a normalised count, and goes by size, so that large packages weigh as much as they take. */
export function transferPercent(count: Transfer | null): number | null {
  if (!count?.known) return null;
  const { filesDone, filesTotal, bytesDone, bytesTotal } = count;
  if (bytesTotal > 0) return toTenths(shareOf(bytesDone, bytesTotal));
  return filesTotal > 0 ? toTenths(shareOf(filesDone, filesTotal)) : null;
}

function workerStatus({ phase, workerState, recoverable }: PublicationProgress, responseAge: number): WorkerStatus {
  if (phase === 'complete' || phase === 'failed') return phase;
  if (responseAge >= SILENT_FOR) return 'unknown';
  if (workerState === 'queued' || workerState === 'active' || workerState === 'unknown') return workerState;
  if (phase === 'interrupted' || recoverable === true) return 'interrupted';
  return phase === 'stopped' ? 'stopped' : 'unknown';
}

function stagePercentOf(record: PublicationProgress): number | null {
  const { stagePercent, bytesDone = 0, bytesTotal = 0, done = 0, total = 0 } = record;
  if (record.phase === 'complete') return 100;
  if (isNumber(stagePercent)) return toTenths(within(stagePercent, 0, 100));
  if (bytesTotal > 0) return toTenths(shareOf(bytesDone, bytesTotal));
  return total > 0 ? toTenths(shareOf(done, total)) : null;
}

function stageOf({ stage }: ReportedArea): AreaStage | null {
  const { phase, filesDone, filesTotal } = stage ?? {};
  if (!isCount(filesDone) || !isCount(filesTotal) || filesDone > filesTotal) return null;
  return { ...(phase !== undefined && { phase }), filesDone, filesTotal };
}

function areasOf({ areas = {} }: PublicationProgress, complete: boolean): AreaProgress[] {
  return PUBLISHED_AREAS.flatMap(({ id, label }) => {
    const area = areas[id];
    if (typeof area?.changed !== 'boolean') return [];
    const { changed } = area;
    const transfer = normalised(area.transfer);
    const percent = complete ? 100 : transferPercent(transfer);
    return [{ id, label, changed, percent: changed ? percent : null, transfer, stage: stageOf(area) }];
  });
}

function stepsOf(index: number, worker: WorkerStatus, percent: number | null): Step[] {
  const states = { queued: 'waiting', active: 'active' } as const;
  return PUBLICATION_STAGES.map(({ id, label }, at) => {
    if (worker === 'complete' || at < index) return { id, label, state: 'done', percent: 100 };
    if (at > index) return { id, label, state: 'waiting', percent: index < 0 ? null : 0 };
    const state = worker === 'queued' || worker === 'active' ? states[worker] : 'current';
    return { id, label, state, percent: worker === 'queued' ? 0 : percent };
  });
}

const LABELS: Readonly<Record<string, string>> = {
  complete: 'Veröffentlichung abgeschlossen',
  failed: 'Veröffentlichung angehalten',
  interrupted: 'Unterbrochen · Wiederaufnahme möglich',
};

/** `now` is the time on the server's clock, in seconds; `responseAge` is how long ago the record came. */
export function model(record: PublicationProgress = {}, now = Date.now() / 1000, responseAge = 0): ProgressModel {
  const { phase = '', failedPhase, started, updated, operationPercent } = record;
  const index = PUBLICATION_STAGES.findIndex(({ id }) => id === (failedPhase || phase));
  const complete = phase === 'complete';
  const transfer = normalised(record.transfer);
  const percent = complete ? 100 : transferPercent(transfer);
  const stagePercent = stagePercentOf(record);
  const worker = workerStatus(record, responseAge);
  const end = ENDED.includes(phase) ? (updated ?? now) : now;
  const elapsed = isNumber(started) ? Math.max(0, end - started) : null;
  const age = updated ? Math.max(0, now - updated) : 0;
  const whole = isNumber(operationPercent) ? within(operationPercent, 0, 99) : null;
  return {
    percent,
    percentText: percent === null ? '—' : percentage(percent),
    overall: complete ? 100 : worker === 'queued' ? 0 : whole,
    steps: stepsOf(index, worker, stagePercent),
    worker,
    stagePercent,
    stagePercentText: stagePercent === null ? 'Stand offen' : percentage(stagePercent),
    elapsed,
    age,
    index,
    complete,
    attention:
      ['failed', 'interrupted', 'stopped', 'unknown'].includes(worker) || (worker === 'active' && age >= SILENT_FOR),
    label: (Object.hasOwn(LABELS, phase) ? LABELS[phase] : PUBLICATION_STAGES[index]?.label) ?? 'Veröffentlichung',
    elapsedText: elapsed === null ? 'nicht gesondert gemeldet' : duration(elapsed),
    ageText: duration(age),
    transfer,
    areas: areasOf(record, complete),
  };
}
