// Which orders the PC takes in each of its phases, and what these are called.
import { backupPauseName } from './backup-window.ts';
import type { LocalMirrorState, MirrorOrder, MirrorPhase, MirrorWorkerReport } from './mirror-actions.ts';

interface Phase {
  readonly label: string;
  readonly takes: readonly MirrorOrder[];
}

const PHASES: Readonly<Record<MirrorPhase, Phase>> = {
  planned: { label: 'Vorbereitet', takes: ['start', 'pause', 'cancel'] },
  pulling: { label: 'Blöcke werden übertragen', takes: ['pause', 'cancel'] },
  ready_to_verify: {
    label: 'Übertragung fertig · vollständige Prüfung offen',
    takes: ['start', 'pause', 'verify', 'cancel'],
  },
  verifying: { label: 'Vollständige lokale Prüfung läuft', takes: ['pause', 'cancel'] },
  verified: { label: 'Vollständig geprüft', takes: ['start'] },
  paused: { label: 'Bewusst pausiert', takes: ['start', 'resume', 'cancel'] },
  cancelled: { label: 'Abgebrochen', takes: ['start'] },
  cooldown: { label: 'Sicherheitspause', takes: ['start', 'retry', 'cancel'] },
  failed: { label: 'Fehler · keine vollständige Sicherung bestätigt', takes: ['start', 'retry'] },
};
const UNKNOWN: Phase = { label: 'Status nicht bestätigt', takes: ['start'] };

/** A PC may be newer than this. */
const phaseOf = (phase: string): Phase => (Object.hasOwn(PHASES, phase) ? PHASES[phase as MirrorPhase] : UNKNOWN);

export const takesOrder = (worker: Pick<MirrorWorkerReport, 'phase'> | undefined, order: MirrorOrder): boolean =>
  worker ? phaseOf(worker.phase).takes.includes(order) : order === 'start';

export function mirrorStand({ worker, fresh }: Pick<LocalMirrorState, 'worker' | 'fresh'>): string {
  if (!worker) return fresh ? 'PC bereit · noch kein Sicherungsauftrag' : 'PC-Arbeiter noch nicht gemeldet';
  const { phase, fullVerified, pauseReason } = worker;
  if (phase === 'verified' && !fullVerified) return 'Prüfabschluss nicht bestätigt';
  return (phase === 'paused' && backupPauseName(pauseReason)) || phaseOf(phase).label;
}

/** The progress in percent, or nothing where it isn't known. Only a complete check is all of it. */
export function mirrorProgress(worker: MirrorWorkerReport): number | undefined {
  const { phase, fullVerified, verifiedBytes, totalBytes = 0 } = worker;
  if (phase === 'verified' && fullVerified) return 100;
  if (typeof verifiedBytes !== 'number' || !(totalBytes > 0)) return undefined;
  return Math.min(99, (100 * verifiedBytes) / totalBytes);
}
