// What the review interface tells and does is made of parts: each subject brings its own.
//
//   export const feedbackPart = (ground: Ground): ReviewPart => ({
//     workspace: () => ({ feedback: open(), feedbackArchive: archived() }),
//     release: () => ({ audit: rows() }),          what stands in the workspace's `release`
//     answers: { 'feedback-reject': { takes: object({ id }), run: ({ id }, { log }) => … } },
//   });
//
// It gets its line in `PARTS`. Where two tell the same field, the later one counts. Answers are like those of every
// operator's action (`operators.ts`): behind the second factor and the owner's right, with a row in the log.
import type { PublicationProgress } from '../../../app/shared/console/publication-progress.ts';
import type { REVIEW_ACTIONS, ReviewAction, ReviewActions } from '../../../app/shared/console/review-actions.ts';
import type { ReviewRelease, ReviewWorkspace } from '../../../app/shared/console/review-workspace.ts';
import type { Ground } from '../../endpoint.ts';
import { feedbackWorkerPart } from '../ai/feedback-worker.ts';
import type { OperatorAnswers } from '../operators.ts';
import { feedbackPart } from './feedback-part.ts';
import { publishingPart } from './publishing-part.ts';
import { versionsPart } from './versions-part.ts';

type Told<Record> = Partial<Record> | Promise<Partial<Record>>;

export interface ReviewPart {
  workspace?(): Told<Omit<ReviewWorkspace, 'release'>>;
  release?(): Told<ReviewRelease>;
  /** Only one part tells the progress: it is asked for every two seconds. */
  progress?(): PublicationProgress | undefined;
  /** Tells what the answer to an action says beside, once its change is certain. */
  after?(action: ReviewAction, fields: unknown): Promise<object>;
  readonly answers?: Partial<OperatorAnswers<ReviewActions, typeof REVIEW_ACTIONS>>;
}

export const PARTS: readonly ((ground: Ground) => ReviewPart)[] = [
  publishingPart,
  versionsPart,
  feedbackPart,
  feedbackWorkerPart,
];
