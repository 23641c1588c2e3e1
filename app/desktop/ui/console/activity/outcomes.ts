import type { Outcome } from '../../../../shared/console/activity-actions.ts';

export const OUTCOME_NAMES: Readonly<Record<Outcome, string>> = {
  ok: 'Erfolgreich',
  denied: 'Abgelehnt',
  failed: 'Fehlgeschlagen',
  unknown: 'Unbestätigt',
};

/** One that this console doesn't know is shown as it comes. */
export const outcomeName = (outcome: string): string =>
  Object.hasOwn(OUTCOME_NAMES, outcome) ? OUTCOME_NAMES[outcome as Outcome] : outcome;
