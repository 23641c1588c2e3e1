import type { Outcome } from '../../../../shared/console/activity-actions.ts';
import { wordFor } from '../../../../shared/word-for.ts';

export const OUTCOME_NAMES: Readonly<Record<Outcome, string>> = {
  ok: 'Erfolgreich',
  denied: 'Abgelehnt',
  failed: 'Fehlgeschlagen',
  unknown: 'Unbestätigt',
};

export const outcomeName = (outcome: string): string => wordFor(OUTCOME_NAMES, outcome);
