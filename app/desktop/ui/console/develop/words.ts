// How the worker and its jobs stand, in words and as a sign.
import { DEVELOP_STATES } from '../../../../shared/console/develop-actions.ts';
import type { Health } from '../../../../shared/console/shell-actions.ts';

/** A state that isn't in the list is shown as it comes. */
export const stateName = (state: string): string =>
  Object.hasOwn(DEVELOP_STATES, state) ? DEVELOP_STATES[state as keyof typeof DEVELOP_STATES] : state;

const WAITS_FOR_OWNER = [
  'outcome-unknown',
  'cancel-unconfirmed',
  'needs-review',
  'needs-rebase',
  'rejected',
  'failed',
  'budget-wait',
  'price-review-required',
];

export const jobHealth = (state: string): Health => (WAITS_FOR_OWNER.includes(state) ? 'attention' : 'ok');
