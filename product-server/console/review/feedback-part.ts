// What the owner is told of the changes that feedback asks for, and what they permit.
import { maxLength, object, pipe, string } from 'valibot';
import type { FeedbackJob } from '../../../app/shared/console/feedback-jobs.ts';
import type { Ground } from '../../endpoint.ts';
import type { ReviewPart } from './parts.ts';

const id = pipe(string(), maxLength(100));

export function feedbackPart({ corrections, feedback: { jobs } }: Ground): ReviewPart {
  function told(job: FeedbackJob): FeedbackJob {
    const why = corrections.waits(job);
    return why ? { ...job, reason: `${job.reason ?? ''} ${why}`.trim() } : job;
  }
  return {
    workspace: () => ({ feedback: jobs.open().map(told), feedbackArchive: jobs.archive() }),
    answers: {
      'feedback-approve': {
        takes: object({ id, proposal: id }),
        run({ id, proposal }, { log, afterwards }) {
          log({ kind: 'feedback', id }, undefined, { proposal });
          jobs.permit(id, proposal);
          afterwards(corrections.schedule.go);
          return {};
        },
      },
      'feedback-reject': {
        takes: object({ id }),
        run({ id }, { log }) {
          log({ kind: 'feedback', id }, undefined, { state: 'deferred' });
          jobs.defer(id);
          return {};
        },
      },
    },
  };
}
