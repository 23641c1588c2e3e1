// What the coding agent and its machine last reported, as a verdict. Only a fresh report says how things are now.
import { ownOf, wordFor } from '../word-for.ts';
import { isFresh, secondsOf } from './formats.ts';
import type { ShownHealth } from './navigation-health.ts';
import { present } from './present.ts';

/** For how many seconds a report holds, and a check of the connection. */
const REPORT_HOLDS = 900;
const CHECK_HOLDS = { least: 30, most: 180 } as const;
/** When no more than this percentage is left, somebody should know. */
const SCARCE = 10;

interface Connection {
  readonly checkedAt?: unknown;
  readonly state?: unknown;
  readonly connected?: unknown;
}

export interface ProjectReport {
  readonly snapshot?: {
    readonly state?: string;
    readonly activity?: string;
    readonly next?: string;
    readonly updatedAt?: unknown;
    readonly ssh?: Connection;
  };
  readonly ssh?: Connection & { readonly fresh?: boolean; readonly staleAfterSeconds?: unknown };
  readonly fresh?: boolean;
}

interface Verdict {
  readonly health: ShownHealth;
  readonly label: string;
  readonly checkedAt: number | null;
  readonly fresh: boolean;
}

export interface ProjectStatus {
  readonly ssh: Verdict & { readonly connected: boolean };
  readonly work: Verdict & { readonly activity: string; readonly next: string };
}

export interface QuotaStatus {
  readonly at: number | null;
  readonly fresh: boolean;
  readonly health: 'ok' | 'attention' | 'unknown';
  readonly minimumRemaining: number | null;
}

const STATES: Readonly<Record<string, string>> = {
  working: 'Arbeitet',
  waiting: 'Wartet auf deine Antwort',
  idle: 'Bereit · kein aktueller Arbeitsauftrag',
  ready: 'Bereit',
  complete: 'Abgeschlossen',
  blocked: 'Unterbrochen / Voraussetzung fehlt',
  error: 'Arbeitsauftrag meldet einen Fehler',
};

/** An agent that rests goes on resting; all other states hold only while the report is fresh. */
const RESTING = ['idle', 'ready', 'complete', 'paused'];
const HEALTH: Readonly<Record<string, ShownHealth>> = {
  blocked: 'critical',
  error: 'critical',
  failed: 'critical',
  waiting: 'attention',
  working: 'ok',
  analyzing: 'ok',
};

const isDigits = (value: unknown) => typeof value === 'number' || (typeof value === 'string' && /^\d+$/.test(value));
/** A time that can be true: neither missing nor to come. */
function reported(value: unknown, now: number): number | null {
  const at = isDigits(value) ? secondsOf(value) : null;
  return at !== null && at > 0 && isFresh(at, now, Infinity) ? at : null;
}

const isCut = ({ state, connected }: Connection = {}) => state === 'disconnected' || connected === false;

export const agentHealth = (state: unknown, fresh: boolean): ShownHealth => {
  const name = String(state);
  if (RESTING.includes(name)) return 'ok';
  return (fresh && ownOf(HEALTH, name)) || 'unknown';
};

export function projectStatus(report: ProjectReport = {}, now: number = present()): ProjectStatus {
  const { snapshot = {}, ssh = {} } = report;
  const reportedCheck = ssh.checkedAt || snapshot.ssh?.checkedAt;
  const checkedAt = reported(reportedCheck, now);
  const holds = Math.min(
    CHECK_HOLDS.most,
    Math.max(CHECK_HOLDS.least, Number(ssh.staleAfterSeconds) || CHECK_HOLDS.most),
  );
  const fresh = ssh.fresh === true && checkedAt !== null && isFresh(checkedAt, now, holds);
  const sameCheck =
    snapshot.ssh?.checkedAt !== undefined && secondsOf(snapshot.ssh.checkedAt) === secondsOf(reportedCheck);
  const cut = isCut(ssh) || (sameCheck && isCut(snapshot.ssh));

  const updatedAt = reported(snapshot.updatedAt, now);
  const workFresh = report.fresh === true && updatedAt !== null && isFresh(updatedAt, now, REPORT_HOLDS);
  const state = snapshot.state ?? '';
  const name = wordFor(STATES, state);
  return {
    ssh: {
      health: fresh ? (cut ? 'critical' : 'ok') : 'unknown',
      label: fresh
        ? cut
          ? 'SSH-Verbindung unterbrochen'
          : 'SSH-Verbindung frisch geprüft'
        : 'SSH-Verbindung aktuell nicht bestätigt',
      checkedAt,
      fresh,
      connected: fresh && !cut,
    },
    work: {
      health: updatedAt === null ? 'unknown' : agentHealth(state, workFresh),
      label: state ? `${workFresh ? '' : 'Letzter gemeldeter Status: '}${name}` : 'Noch kein Arbeitsstatus bestätigt',
      activity: snapshot.activity || 'Noch keine Momentaufnahme übertragen.',
      next: snapshot.next || '',
      checkedAt: updatedAt,
      fresh: workFresh,
    },
  };
}

export interface Quota {
  readonly at?: unknown;
  readonly windows?: readonly { readonly usedPercent?: unknown }[];
}

export function quotaStatus({ at, windows = [] }: Quota = {}, now: number = present()): QuotaStatus {
  const measuredAt = reported(at, now);
  const left = windows
    .map(({ usedPercent }) => usedPercent)
    .filter((used): used is number => typeof used === 'number' && used >= 0 && used <= 100)
    .map((used) => 100 - used);
  const minimumRemaining = left.length > 0 ? Math.min(...left) : null;
  return {
    at: measuredAt,
    fresh: measuredAt !== null && isFresh(measuredAt, now, REPORT_HOLDS),
    health:
      measuredAt === null || minimumRemaining === null ? 'unknown' : minimumRemaining <= SCARCE ? 'attention' : 'ok',
    minimumRemaining,
  };
}
