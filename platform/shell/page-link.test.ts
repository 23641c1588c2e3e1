import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setImmediate as turn } from 'node:timers/promises';
import type { DevTools } from './devtools-pipe.ts';
import { createPageLink } from './page-link.ts';

test('a page slower than its news gets only the latest, and the answer to a call after what that changed', async () => {
  const expressions: string[] = [];
  const atWork: (() => void)[] = [];
  const devtools = {
    send(_: string, { expression }: { expression: string }) {
      expressions.push(expression);
      return new Promise<void>((done) => atWork.push(done));
    },
  } as unknown as DevTools;
  const count = (next: number) =>
    link.update<number>('state', next, (before) => (next === before ? undefined : `${before} to ${next}`));
  const link = createPageLink(devtools, 'session', {
    binding: 'page',
    mainFrame: 'frame',
    urlOf: () => '',
    answer: () => count(6),
    onWindowChange() {},
    onHello() {},
  });
  link.created({ id: 1, uniqueId: 'one', auxData: { isDefault: true, frameId: 'frame' } });
  link.heard('{"kind":"hello"}', 1);
  /** Lets the page finish all that it was told so far, and gives what it is told meanwhile. */
  const news = async () => {
    for (const done of atWork.splice(0)) done();
    await turn();
    return expressions.splice(0);
  };

  for (const next of [1, 2, 3]) count(next);
  assert.deepEqual(expressions.splice(0), ['pageHear.event("state","undefined to 1")']);
  assert.deepEqual(await news(), ['pageHear.event("state","1 to 3")']);
  for (const next of [4, 5]) count(next);
  link.heard('{"kind":"call","id":7,"channel":"count"}', 1);
  await turn();
  assert.deepEqual(expressions.splice(0), ['pageHear.event("state","3 to 6")', 'pageHear.reply(7,true)']);
  assert.deepEqual(await news(), []);
  count(8);
  assert.deepEqual(expressions, ['pageHear.event("state","6 to 8")']);
});
