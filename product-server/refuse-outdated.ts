import { CHANGED_ELSEWHERE, versionOf } from '../app/shared/changed-elsewhere.ts';
import { Refused } from './endpoint.ts';

/**
 * Refuses a change of words that others have changed since its author read them. A change without a version takes their
 * place.
 */
export function refuseOutdated(since: string | undefined, ...now: readonly unknown[]): void {
  if (since !== undefined && since !== versionOf(...now)) throw new Refused(CHANGED_ELSEWHERE, 409);
}
