// Dialogues while they load, in a real page.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openPage, someState } from '../../../../tests/page.ts';
import { profile, settings } from '../../../../tests/profiles.ts';
import { guideAt } from '../../../shared/levels/level-state.ts';
import { NO_ANSWER } from '../../../shared/user-error.ts';

test('a dialogue opens once it has loaded: once, and for who clicked. Where it can’t load, that is said', async (t) => {
  const alone = await openPage();
  t.after(() => alone.close());
  const { page } = alone;
  const { promise: loaded, resolve: load } = Promise.withResolvers<void>();
  let isMissing = true;
  await page.route('**/dialogues-*.js', async (route) => {
    if (isMissing) return route.abort();
    await loaded;
    return route.fallback();
  });
  // The page has loaded the dialogues by itself already, so it begins anew while they can't be loaded.
  await page.reload();
  await page.waitForSelector('html[data-ready]');
  await page.click('#settings');
  await page.getByText('Diese Funktion konnte nicht geladen werden. Bitte klicke erneut.').waitFor();

  isMissing = false;
  await page.click('#settings');
  await alone.push(someState({ account: { id: 'a'.repeat(32), username: 'Mira' } as never }));
  await page.dblclick('#workspace-own-profile');
  load();
  await page.waitForSelector('.dialog.profile[open]');
  assert.equal(await page.locator('dialog[open]').count(), 1);
  await page.keyboard.press('Escape');
  assert.equal(await page.evaluate(() => document.activeElement?.id), 'workspace-own-profile');
});

test('what a dialogue lacks after a silent line comes by itself, and only once where somebody was faster', async (t) => {
  const account = { id: 'a'.repeat(32), username: 'Mira' } as never;
  const alone = await openPage(someState({ account }));
  t.after(() => alone.close());
  const { page } = alone;
  const dimensions = [{ key: 'trust', label: 'Vertrauen', help: '', count: 0, average: 0 }];
  const contents: Record<string, object> = {
    'xp-state': { ...guideAt(2000), settings: { collections: [] } },
    'rating-get': { canRate: true, review: null, rating: { count: 0, average: 0, mine: {}, dimensions } },
    favorites: { items: [{ kind: 'layer', url: 'https://weser.example/', title: 'Weserradweg' }] },
    'profile-get': { profile: profile({ username: 'Mira', mine: true, settings: settings() }) },
    'profile-read': { profile: { firstName: 'Mira' } },
  };
  let silent = '';
  const asked: string[] = [];
  const answer = ({ action }: { action: string }) => {
    asked.push(action);
    return action === silent
      ? { ok: false, status: NO_ANSWER, error: 'Nicht erreichbar.' }
      : { ok: true, items: [], ...contents[action] };
  };
  Object.assign(alone.answers, { 'layer-request': answer, 'manage-account': answer });

  const published = (run: string) => page.evaluate(`void ${run}`);
  // Windows of a Second Layer have no list of saved pages, and a dialogue in its place.
  async function openFavourites(): Promise<void> {
    await published('(delete globalThis.TivoraSavedPages, TivoraProfiles.open({ self: true }))');
    await page.getByRole('button', { name: 'Meine Favoriten', exact: true }).click();
  }
  const ways: [action: string, open: () => Promise<unknown>, content: string][] = [
    ['xp-state', () => published('TivoraProgression.roadmap()'), '.roadmap .level'],
    ['rating-get', () => published(`TivoraRatings.open('profile', '${'b'.repeat(32)}', 'Aylin')`), '.criterion'],
    ['favorites', openFavourites, '.favourites .placed'],
    [
      'profile-read',
      async () => [await page.click('#account-open'), await page.getByText('Persönliche Angaben').click()],
      '#account-profile',
    ],
  ];
  await page.clock.install();
  for (const [action, open, content] of ways) {
    silent = action;
    // By itself, a dialogue asks again after two seconds, and a busy machine needs more: meanwhile, the page's clock rests.
    await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 10_000);
    await open();
    const again = page.locator('dialog[open]').last().getByRole('button', { name: 'Erneut versuchen' });
    await again.waitFor();
    silent = '';
    asked.length = 0;
    if (action === 'rating-get') await again.click();
    await alone.push(someState({ account, connected: false }));
    await alone.push(someState({ account }));
    await page.clock.resume();
    await page.locator(content).first().waitFor();
    assert.equal(asked.filter((each) => each === action).length, 1, action);
    for (const _ of await page.locator('dialog[open]').all()) await page.keyboard.press('Escape');
  }
});
