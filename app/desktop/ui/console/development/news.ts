// What a new reading means for what the page shows.
import type { ReviewWorkspace } from '../../../../shared/console/review-workspace.ts';
import type { Health } from '../../../../shared/console/shell-actions.ts';
import { isExactly } from './ground/publication-rules.ts';

/** All of a state that readers would notice. The base is compared again and again: that alone is nothing new. */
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

/** How healthy the newest state is. The page may still show another one, which asks for attention. */
export function healthOf({ working, release }: ReviewWorkspace, shown?: ReviewWorkspace): Health {
  if (release.errors?.length) return 'critical';
  const isExact = !shown?.working || isExactly(working, shown.working);
  const isChecked = release.areas.every(({ changed, checksPassed }) => !changed || checksPassed);
  return isExact && isChecked ? 'ok' : 'attention';
}
