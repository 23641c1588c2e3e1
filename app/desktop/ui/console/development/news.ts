// What a new reading means for what the page shows.
import type { ReviewWorkspace } from '../../../../shared/console/review-workspace.ts';
import type { Health } from '../../../../shared/console/shell-actions.ts';
import { isExactly } from './ground/publication-rules.ts';

/** The base is compared again and again: that alone is nothing new. */
const contentKey = ({
  working,
  release,
  feedback,
  feedbackArchive = [],
  developmentLog,
  versionHistory,
}: ReviewWorkspace) => {
  const { baseline: _, diagnostics, ...rest } = release;
  return JSON.stringify([
    working?.digest,
    rest,
    diagnostics?.lastFailure,
    feedback,
    feedbackArchive,
    developmentLog,
    versionHistory,
  ]);
};

export const differs = (one: ReviewWorkspace, other: ReviewWorkspace): boolean => contentKey(one) !== contentKey(other);

/** `shown` may be of another state than the newest one. */
export function healthOf({ working, release }: ReviewWorkspace, shown?: ReviewWorkspace): Health {
  if (release.errors?.length) return 'critical';
  const isExact = !shown?.working || isExactly(working, shown.working);
  const isChecked = release.areas.every(({ changed, checksPassed }) => !changed || checksPassed);
  return isExact && isChecked ? 'ok' : 'attention';
}
