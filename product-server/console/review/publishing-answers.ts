// What the owner does with the next state of the web pages: ticks, switches, and the click that publishes it.
import { boolean, exactOptional, nullable, object, pipe, regex, string } from 'valibot';
import type { ExactState, Publishing as Told } from '../../../app/shared/console/review-actions.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import { AREAS } from '../../publishing/changes.ts';
import type { Review } from '../../publishing/review.ts';
import { text } from '../../schemas.ts';
import type { ReviewPart } from './parts.ts';

/**
 * In milliseconds: how long an answer waits for what happens by itself. The page waits longer; its progress tells the
 * rest.
 */
const TIMEOUT = 5000;

const exact = { id: pipe(string(), regex(/^[a-z0-9.-]{1,100}$/)), digest: text(100) };

export function publishingAnswers({ publishing, proofs }: Ground): Required<Pick<ReviewPart, 'answers' | 'after'>> {
  const { approvals, publication } = publishing;

  /** Gives the working state as it was seen, before anything of it is approved. */
  function currentReview({ id, digest }: ExactState): Review {
    const review = publishing.review();
    if (publication.open())
      throw Refused.of('Während einer Veröffentlichung bleiben alle Freigaben, wie sie sind.', 409);
    if (review.state?.id !== id || review.state.digest !== digest)
      throw Refused.of('Inzwischen gibt es einen neueren Arbeitsstand.', 409);
    return review;
  }

  const isExact = (fields: unknown): fields is ExactState => typeof (fields as ExactState | undefined)?.id === 'string';

  return {
    answers: {
      'approval-check': {
        takes: object({
          ...exact,
          area: text(100),
          item: nullable(text(100)),
          approved: boolean(),
          approvalRevision: text(20),
        }),
        run({ area, item, approved, approvalRevision, ...exact }, { log }) {
          const { areas } = currentReview(exact);
          const own = areas.filter(({ id }) => {
            const group = AREAS.find((each) => each.id === id)?.group;
            return id === area || (item === null && `group:${group}` === area);
          });
          const items = own.flatMap((each) => each.items).filter(({ id }) => item === null || id === item);
          if (items.length === 0) throw Refused.of('Diesen Änderungspunkt gibt es nicht mehr.', 404);
          approvals.tick(approvalRevision, items, approved);
          log({ kind: 'page-state', id: exact.id }, undefined, { area, item, approved });
          return {};
        },
      },
      'approval-policy': {
        takes: object({
          ...exact,
          area: text(100),
          enabled: boolean(),
          approvalRevision: text(20),
          password: exactOptional(text(16_384)),
        }),
        async first({ area, enabled, approvalRevision, password = '', ...exact }, { member, log }) {
          if (enabled) await proofs.own(member, password);
          return () => {
            const id = currentReview(exact).areas.find((each) => each.id === area)?.id;
            if (!id) throw Refused.of('Diesen Bereich gibt es nicht.', 404);
            approvals.switch(approvalRevision, id, enabled ? member.id : undefined);
            log({ kind: 'setting', id: `page-approvals/${area}` }, undefined, { automatic: enabled });
            return {};
          };
        },
      },
      'release-publish': {
        takes: object(exact),
        // When this is asked again after a lost answer, it gets the first one.
        isQuestion: (fields) => isExact(fields) && publishing.published(fields) !== undefined,
        async first(exact, { log, goesOn, afterwards }) {
          await publishing.look();
          return () => {
            if (publishing.published(exact)) return {};
            log({ kind: 'page-state', id: exact.id });
            publishing.begin(exact, goesOn());
            afterwards(publishing.run);
            return {};
          };
        },
      },
      'component-recover': {
        takes: object({}),
        run(_, { log, afterwards }) {
          const open = publication.open();
          if (!open) throw Refused.of('Es gibt keinen unterbrochenen Wechsel.', 409);
          log({ kind: 'page-state', id: open.state });
          afterwards(publishing.run);
          return {};
        },
      },
    },
    async after(action, fields): Promise<Told> {
      if (!['approval-check', 'approval-policy', 'release-publish'].includes(action) || !isExact(fields)) return {};
      // The state was public before: nothing went out by itself.
      if (action !== 'release-publish' && publishing.published(fields)) return {};
      await publishing.settled(TIMEOUT);
      const published = publishing.published(fields);
      if (!published) return {};
      return action === 'release-publish' ? { published } : { automatic: { published } };
    },
  };
}
