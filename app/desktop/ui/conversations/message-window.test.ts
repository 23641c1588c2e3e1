import assert from 'node:assert/strict';
import { test } from 'node:test';
import fc from 'fast-check';
import { type ConversationMessage, MESSAGE_PAGE } from '../../../shared/conversations/conversations.ts';
import {
  around,
  hasNewer,
  hasOlder,
  join,
  MOST_SHOWN,
  NOTHING_SHOWN,
  olderOffset,
  withNewest,
} from './message-window.ts';

/** A page of messages as a server gives it, as far as their order matters. */
const between = (first: number, last: number) =>
  Array.from({ length: Math.max(0, last - Math.max(1, first) + 1) }, (_, index) => {
    const sequence = Math.max(1, first) + index;
    return { id: String(sequence), sequence } as ConversationMessage;
  });

test('however one reads, and whatever comes meanwhile, there is never a hole', () => {
  const act = fc.oneof(
    fc.record({ kind: fc.constant('arrive' as const), count: fc.integer({ min: 1, max: 120 }) }),
    fc.record({ kind: fc.constantFrom('refresh', 'older', 'newer', 'send'), count: fc.constant(0) }),
    fc.record({ kind: fc.constant('find' as const), count: fc.integer({ min: 1, max: 400 }) }),
  );
  fc.assert(
    fc.property(fc.integer({ min: 0, max: 300 }), fc.array(act, { maxLength: 60 }), (begun, acts) => {
      let lastSequence = begun;
      let shown = NOTHING_SHOWN;
      const newest = () => between(lastSequence - MESSAGE_PAGE + 1, lastSequence);
      const pageWith = (sequence: number) => {
        const end = Math.min(lastSequence, sequence + MESSAGE_PAGE / 2);
        return between(end - MESSAGE_PAGE + 1, end);
      };
      for (const { kind, count } of acts) {
        if (kind === 'arrive') lastSequence += count;
        if (kind === 'refresh') shown = withNewest(shown, newest());
        if (kind === 'older' && hasOlder(shown)) {
          const end = lastSequence - olderOffset(shown);
          shown = join(shown, between(end - MESSAGE_PAGE + 1, end));
        }
        if (kind === 'newer' && hasNewer(shown)) shown = join(shown, pageWith(shown.items.at(-1)?.sequence ?? 0));
        if (kind === 'find' && count <= lastSequence) {
          const items = pageWith(count);
          shown = around(shown, items, lastSequence - (items.at(-1)?.sequence ?? 0));
          // Whatever comes first, the answer to this or the newest page: one stays where one looked for something.
          shown = withNewest(shown, newest());
          assert.ok(shown.items.some(({ sequence }) => sequence === count));
        }
        if (kind === 'send') {
          lastSequence++;
          shown = withNewest(shown, newest(), true);
          assert.equal(shown.items.at(-1)?.sequence, lastSequence);
        }
        assert.ok(shown.items.length <= MOST_SHOWN);
        const first = shown.items[0]?.sequence ?? 0;
        assert.deepEqual(
          shown.items.map(({ sequence }) => sequence),
          shown.items.map((_, index) => first + index),
        );
      }
    }),
    { seed: 20261222, numRuns: 1000 },
  );
});
