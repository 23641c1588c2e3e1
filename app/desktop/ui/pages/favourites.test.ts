import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setImmediate as turn } from 'node:timers/promises';
import type { AppState } from '../../../shared/app-state.ts';
import type { AccountFavorite } from '../../../shared/pages/account-favourites.ts';
import { createFavourites, type FavoriteChange } from './favourites.ts';

const at = (id: string | null, anonymous = false) =>
  ({ account: id && { id }, anonymous, profileKey: 'p', config: { serverUrl: 's' } }) as unknown as AppState;
const favourite = (name: string, kind: AccountFavorite['kind'] = 'layer'): AccountFavorite => ({
  kind,
  url: `https://${name}.example/`,
  title: name,
});

/** The server's answers wait until `answer` lets them go. */
function open(stored: AccountFavorite[]) {
  let state = at('mira');
  let time = 0;
  const requestedActions: string[] = [];
  const waiting: (() => void)[] = [];
  const favourites = createFavourites(
    {
      state: () => state,
      ask: (action, fields) => {
        requestedActions.push(action);
        if (action === 'favorite-set') stored.unshift(fields as AccountFavorite);
        const items = [...stored];
        return new Promise((done) => waiting.push(() => done({ items } as never)));
      },
      pressOnce: (_, send) => send(),
      requireAccount: () => true,
      openPage: async () => {},
      announce() {},
      announceChange: (change: FavoriteChange) => favourites.changed(change),
    },
    () => time,
  );
  return {
    favourites,
    asked: requestedActions,
    at(next: AppState) {
      state = next;
      favourites.update(next);
    },
    pass: (milliseconds: number) => (time += milliseconds),
    /** Lets go all answers that wait, or only the first ones. */
    async answer(most?: number) {
      for (const go of waiting.splice(0, most ?? waiting.length)) go();
      await turn();
    },
    titles: () => favourites.sidebarFavorites(state).map(({ title, recentRank }) => `${title} ${recentRank}`),
  };
}

test('the sidebar has the favourites of who reads openly, what was marked last in front', async () => {
  const intern = { kind: 'layer', url: 'https://intern.local/', title: 'intern' } as const;
  const { favourites, answer, titles, at: become } = open([favourite('alt'), intern]);
  become(at('mira'));
  await answer();
  assert.deepEqual(titles(), ['alt -1']);
  const [alt] = favourites.sidebarFavorites(at('mira'));

  const other = 'jonas|s|p|false';
  favourites.changed({ owner: other, favorite: favourite('fremd'), value: true });
  for (const name of ['eins', 'zwei']) favourites.changed({ favorite: favourite(name), value: true });
  assert.deepEqual(titles(), ['zwei 0', 'eins 1', 'alt -1']);

  become(at('mira', true));
  assert.deepEqual(titles(), []);
  await assert.rejects(favourites.removeFavorite(alt), { message: /Arbeitsbereich wurde geändert/ });
  // An answer for the person who was there before.
  await answer();
  assert.deepEqual(titles(), []);
  become(at('mira'));
  await answer();
  assert.deepEqual(titles(), ['alt -1']);
  favourites.changed({ favorite: favourite('alt'), value: false });
  await assert.rejects(favourites.removeFavorite(favourites.sidebarFavorites(at('mira'))[0] ?? alt), {
    message: /Arbeitsbereich|nicht mehr vorhanden/,
  });
});

test('a list that was asked for before a change tells nothing after it', async () => {
  const stored = [favourite('alt')];
  const { favourites, answer, titles, at: become } = open(stored);
  become(at('mira'));
  stored.unshift(favourite('neu'));
  favourites.changed({ favorite: favourite('neu'), value: true });
  await answer(1);
  assert.deepEqual(titles(), ['neu 0']);
  await answer();
  assert.deepEqual(titles(), ['neu 0', 'alt -1']);
});

test('all who read share one question, for 15 seconds or until something is marked', async () => {
  const { favourites, answer, asked, pass, at: become } = open([favourite('alt')]);
  const count = () => asked.filter((action) => action === 'favorites').length;
  const reads = [favourites.read(), favourites.read(true)];
  await answer();
  assert.deepEqual(
    (await Promise.all(reads)).map(({ length }) => length),
    [1, 1],
  );
  pass(14_999);
  await favourites.read();
  assert.equal(count(), 1);
  const late = favourites.read(true);
  const setting = favourites.set(favourite('neu'), true);
  await answer();
  await setting;
  // What was asked for before the change is asked for again: nobody is told that there are none.
  for (let question = 0; question < 2; question++) await answer();
  assert.equal((await late).length, 2);
  become(at(null));
  assert.deepEqual(await favourites.read(), []);
});
