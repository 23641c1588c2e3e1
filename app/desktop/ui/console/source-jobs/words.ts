// How the worker and its jobs stand, in words and as a sign.

import type { Health } from '../../../../shared/console/shell-actions.ts';
import { SOURCE_WORK_STATES } from '../../../../shared/console/source-jobs-actions.ts';
import { wordFor } from '../../../../shared/word-for.ts';

export const stateName = (state: string): string => wordFor(SOURCE_WORK_STATES, state);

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
