// When a working state counts as published, and which of two records of its progress is the newer one.
import type { PublicationProgress } from '../../../../../shared/console/publication-progress.ts';
import type { ExactState } from '../../../../../shared/console/review-actions.ts';
import type { ReviewRelease, ReviewWorkspace, WorkingState } from '../../../../../shared/console/review-workspace.ts';

type Target = Partial<ExactState> | undefined;

/** The last attempt to publish, which failed. */
export interface ReleaseFailure extends ExactState {
  readonly message: string;
  /** When it failed, in seconds. */
  readonly at: number;
  /** Whether the server refused. `unknown`: the publication may be running all the same. */
  readonly outcome: 'rejected' | 'unknown';
}

/** Whether both are the very same content of the very same state. */
export const isExactly = (one: Target, other: Target): boolean =>
  Boolean(one?.id && one.digest) && one?.id === other?.id && one?.digest === other?.digest;

const publishedState = ({ published }: ReviewRelease): Target => ({
  ...(published.candidate && { id: published.candidate }),
  ...(published.candidateDigest && { digest: published.candidateDigest }),
});

export const releaseCompletionMatches = (
  target: Target,
  release: ReviewRelease | undefined,
  progress: PublicationProgress | undefined,
): boolean =>
  (release?.alreadyPublished === true && isExactly(target, publishedState(release))) ||
  (progress?.phase === 'complete' && isExactly(target, progress));

/** Whether nothing is left to do: what was prepared is public, and nothing runs. */
export function publishedWorkspace({ working, release, transaction }: ReviewWorkspace): boolean {
  const { running = false, recoverable = false } = release.publicationState ?? {};
  return isExactly(working, publishedState(release)) && !transaction.txid && !running && !recoverable;
}

export const isUnderWay = ({ running, recoverable }: PublicationProgress): boolean =>
  running === true || recoverable === true;

/** Whether a record of progress says anything of the shown state. */
export const tellsOf = (working: WorkingState | undefined, record: PublicationProgress): boolean =>
  isExactly(working, record) && record.phase !== undefined && record.phase !== 'idle';

const ORDER = ['started', 'updated', 'sequence'] as const;

export function isOlder(record: PublicationProgress, than: PublicationProgress): boolean {
  const key = ORDER.find((name) => (record[name] ?? 0) !== (than[name] ?? 0));
  return key !== undefined && (record[key] ?? 0) < (than[key] ?? 0);
}
