import { CHANGED_ELSEWHERE, versionOf } from '../app/shared/changed-elsewhere.ts';
import { Refused } from './endpoint.ts';

/** Asked for words that differ from what stands there now. Without a version, they take its place. */
export function refuseOutdated(since: string | undefined, ...now: readonly unknown[]): void {
  if (since !== undefined && since !== versionOf(...now)) throw new Refused(CHANGED_ELSEWHERE, 409);
}
