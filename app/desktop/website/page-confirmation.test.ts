import assert from 'node:assert/strict';
import { test } from 'node:test';
import { failure, type PageCheckResult } from '../../shared/website/page-check-result.ts';
import { createConfirmedPage } from './page-confirmation.ts';
import { parseURL } from './page-url-check.ts';

const confirmed = (url: string): PageCheckResult => ({
  ok: true,
  exists: true,
  url,
  checkedInput: url,
  verifiedRedirects: true,
});

function setting() {
  const world = { owner: 'mira', now: 0, checks: 0, answer: confirmed('https://www.shop.de/') };
  const confirm = createConfirmedPage({
    check: async () => {
      world.checks++;
      await Promise.resolve();
      return world.answer;
    },
    parse: parseURL,
    getOwner: () => world.owner,
    clock: () => world.now,
  });
  return { world, confirm };
}

test('the page that answered stays confirmed for two seconds, for its owner alone', async () => {
  const { world, confirm } = setting();
  await confirm('shop.de');
  world.now = 1999;
  assert.deepEqual(await confirm('https://www.shop.de/'), world.answer);
  assert.equal(world.checks, 1, 'the confirmed address, not the typed one, is remembered');
  world.now = 2000;
  await confirm('https://www.shop.de/');
  assert.equal(world.checks, 2);
  world.owner = 'jonas';
  await confirm('https://www.shop.de/');
  assert.equal(world.checks, 3);
});

test('interactive checks of one page share a run, and none crosses to another workspace', async () => {
  const { world, confirm } = setting();
  world.answer = failure('unconfirmed');
  const ask = () => confirm('shop.de', { allowUnconfirmedPublic: true });
  await Promise.all([ask(), ask(), ask()]);
  assert.equal(world.checks, 1);
  const late = ask();
  world.owner = 'jonas';
  assert.deepEqual(await late, failure('workspace_changed'));
});

test('a lifetime other than two seconds is a mistake in the program', () => {
  const parts = { check: async () => failure('timeout'), parse: parseURL, getOwner: () => '' };
  assert.throws(() => createConfirmedPage({ ...parts, ttlMs: 5000 }), { message: 'PAGE_CONFIRMATION_CONFIGURATION' });
});
