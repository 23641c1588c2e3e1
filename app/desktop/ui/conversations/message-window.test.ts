import assert from 'node:assert/strict';
import { test } from 'node:test';
import fc from 'fast-check';
import { type ConversationMessage, MESSAGE_PAGE } from '../../../shared/conversations/conversations.ts';
import {
  around,
  edgeOf,
  hasNewer,
  hasOlder,
  MOST_SHOWN,
  NOTHING_SHOWN,
  type Way,
  withNewest,
  withPage,
} from './message-window.ts';

/** So many messages in a row are by the same person. */
const RUN = 70;

test('however one reads, and whatever comes meanwhile, nothing is missing that can be read', () => {
  const act = fc.oneof(
    fc.record({ kind: fc.constant('arrive' as const), count: fc.integer({ min: 1, max: 120 }) }),
    fc.record({ kind: fc.constantFrom('refresh', 'older', 'newer', 'send'), count: fc.constant(0) }),
    fc.record({ kind: fc.constant('find' as const), count: fc.integer({ min: 1, max: 400 }) }),
  );
  const people = fc.array(fc.boolean(), { minLength: 1, maxLength: 8 });
  fc.assert(
    fc.property(fc.integer({ min: 0, max: 300 }), people, fc.array(act, { maxLength: 60 }), (begun, heard, acts) => {
      let lastSequence = begun;
      let shown = NOTHING_SHOWN;
      const isReadable = (sequence: number) => heard[Math.floor(sequence / RUN) % heard.length] === true;
      /** The messages of a page as a server gives them, as far as their order matters. */
      const pageUntil = (end: number) =>
        Array.from({ length: Math.min(end, MESSAGE_PAGE) }, (_, index) => {
          const sequence = Math.max(0, end - MESSAGE_PAGE) + index + 1;
          return { id: String(sequence), sequence, deleted: !isReadable(sequence) } as ConversationMessage;
        });
      const newest = () => pageUntil(lastSequence);
      const pageWith = (sequence: number) => pageUntil(Math.min(lastSequence, sequence + MESSAGE_PAGE / 2));
      function turn(way: Way): void {
        const step = way === 'before' ? -1 : 1;
        let next = edgeOf(shown, way) + step;
        while (next > 1 && next < lastSequence && !isReadable(next)) next += step;
        shown = withPage(
          shown,
          pageUntil(way === 'before' ? next : Math.min(lastSequence, next + MESSAGE_PAGE - 1)),
          way,
        );
      }
      for (const { kind, count } of acts) {
        if (kind === 'arrive') lastSequence += count;
        if (kind === 'refresh') shown = withNewest(shown, newest());
        if (kind === 'older' && hasOlder(shown)) turn('before');
        if (kind === 'newer' && hasNewer(shown)) turn('after');
        if (kind === 'find' && count <= lastSequence) {
          const items = pageWith(count);
          shown = around(shown, items, lastSequence - (items.at(-1)?.sequence ?? 0));
          // Whatever comes first, the answer to this or the newest page: one stays where one looked for something.
          shown = withNewest(shown, newest());
          assert.ok(shown.first <= count && count <= shown.end);
        }
        if (kind === 'send') {
          lastSequence++;
          shown = withNewest(shown, newest(), true);
          assert.equal(shown.end, lastSequence);
        }
        const { items, first, end } = shown;
        assert.ok(items.length <= MOST_SHOWN);
        assert.deepEqual(
          items.map(({ sequence }) => sequence),
          Array.from({ length: end - first + 1 }, (_, index) => first + index).filter(isReadable),
        );
      }
    }),
    { seed: 20261222, numRuns: 1000 },
  );
});
