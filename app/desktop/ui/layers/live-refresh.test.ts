import assert from 'node:assert/strict';
import { test } from 'node:test';
import { keepCurrent } from './live-refresh.ts';

test('a change is loaded once, when nobody is disturbed, and again after a failure', async (t) => {
  t.mock.timers.enable({ apis: ['setInterval'] });
  let revision = 1;
  let shown = 1;
  let busy = false;
  let works = true;
  const seen = { asked: 0, loaded: 0 };
  const refresh = async () => {
    seen.loaded++;
    return works;
  };
  keepCurrent({
    shown: () => ({ layer: 'a', revision: shown, refresh, adopt: (next) => (shown = next as number) }),
    async revision() {
      seen.asked++;
      return revision;
    },
    busy: () => busy,
  });
  async function turn(): Promise<readonly [asked: number, loaded: number]> {
    t.mock.timers.tick(2500);
    await new Promise((done) => setImmediate(done));
    return [seen.asked, seen.loaded];
  }
  assert.deepEqual(await turn(), [1, 0]);
  revision = 2;
  busy = true;
  assert.deepEqual(await turn(), [1, 0]);
  busy = false;
  works = false;
  assert.deepEqual(await turn(), [2, 1]);
  works = true;
  assert.deepEqual(await turn(), [3, 2]);
  assert.deepEqual(await turn(), [4, 2]);
});
