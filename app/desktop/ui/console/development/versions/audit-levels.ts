// How far a requirement is, as a colour: its own, or what the words of its state say.
import type { AuditColor, AuditRow } from '../../../../../shared/console/review-history.ts';

/** The colours and their words, the most urgent first. */
export const LEVELS: Readonly<Record<AuditColor, string>> = {
  red: 'Rot · nicht implementiert / fehlgeschlagen',
  orange: 'Orange · Abweichung / Prüfung offen',
  violet: 'Violett · externe Freigabe / Einrichtung offen',
  blue: 'Blau · vorbereitet / bewusst ausgeschaltet',
  green: 'Grün · umgesetzt / Bestand erhalten',
};
const RANKS = Object.keys(LEVELS) as AuditColor[];

/** Words in a state, and their colour. The first that fits counts: "nicht umgesetzt" holds "umgesetzt", too. */
const WORDS: readonly (readonly [AuditColor, RegExp])[] = [
  ['red', /nicht (?:implementiert|umgesetzt|funktionsfähig)|fehlgeschlagen/i],
  ['violet', /externe|einrichtung|signatur|store.*offen/is],
  ['orange', /abweichung|teilweise|begrenzt|prüf.*offen|nicht geprüft|ungeprüft/is],
  ['blue', /vorbereitet|ausgeschaltet|deaktiviert|zurückgestellt/i],
  ['green', /umgesetzt|implementiert|erhalten|geprüft/i],
];

export const levelOf = ({ color, status }: Pick<AuditRow, 'color' | 'status'>): AuditColor =>
  color ?? WORDS.find(([, words]) => words.test(status))?.[0] ?? 'orange';

export type AuditOrder = 'severity' | 'reverse' | 'original';

export interface RankedRow extends AuditRow {
  readonly level: AuditColor;
}

/** Sorts rows by colour. Rows of one colour keep the server's order, whichever colour comes first. */
export function rankRows(rows: readonly AuditRow[], color: AuditColor | 'all', order: AuditOrder): RankedRow[] {
  const direction = { severity: 1, reverse: -1, original: 0 }[order];
  return rows
    .map((row) => ({ ...row, level: levelOf(row) }))
    .filter(({ level }) => color === 'all' || level === color)
    .sort((one, other) => direction * (RANKS.indexOf(one.level) - RANKS.indexOf(other.level)));
}
