// What the user reads when something went wrong. An expected failure brings its own text; anything else is a bug, and
// is reported as such.

import { UserError } from '../../shared/user-error.ts';
import { t, tAny } from '../texts.ts';
import { toast } from './toast.ts';

/** `unexpected` is said of a bug. */
export function failureText(error: unknown, unexpected: string = t('Bitte erneut versuchen.')): string {
  if (error instanceof UserError) return tAny(error.message);
  reportError(error);
  return unexpected;
}

export const tellFailure = (error: unknown): void => toast(failureText(error), { tone: 'bad' });
