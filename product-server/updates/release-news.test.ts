import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { MailInventory } from '../../app/shared/console/features-actions.ts';
import type { ServerActions } from '../../app/shared/server-actions.ts';
import { layAccount } from '../../tests/accounts.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { until } from '../../tests/waiting.ts';
import { openLayers } from '../server-actions.ts';
import { createReleaseNews, NEWS_STOP_PAGE, openNewsStopPage } from './release-news.ts';

test('whoever ordered news of a version gets one letter for each, also when the server stops in between', async () => {
  const server = openAlone<keyof ServerActions>(openLayers, ['Mira=owner']);
  const mira = await layAccount(server, 'Mira');
  const { token } = server.accounts.signIn(mira.id);
  const ask = (action: keyof ServerActions, fields: object = {}) => server.ask(action, fields, token);
  const order = server.database.prepare('INSERT INTO people_release_mail (account) VALUES (?)');
  for (let count = 0; count < 120; count++) order.run((await layAccount(server, `Leser${count}`)).id);
  await ask('release-mail-set', { enabled: true });
  const news = async () => ((await ask('admin-mail')) as unknown as MailInventory).releaseNews;
  const set = async (on: boolean, password?: string) => {
    const values = { releaseMailEnabled: on, releaseMailAppEnabled: on, releaseMailWebEnabled: false };
    const fields = { group: 'releaseMail', revision: (await news())?.revision, values, ...(password && { password }) };
    return (await ask('admin-feature-save', fields)).status;
  };

  let job = createReleaseNews(server);
  job.announce({ version: '1.9.1', build: '191' });
  assert.equal((await news())?.eligibility?.reason, 'operator-paused');
  assert.deepEqual([await set(true), await set(true, 'falsch'), await set(true, mira.password)], [403, 403, 200]);
  job.announce({ version: '1.9.1', build: '191' });
  assert.equal(server.letters.length, 0, 'what came out meanwhile is not mailed later');

  // The server is stopped after the first fifty, whose letters may have gone out.
  const sent: string[] = [];
  const mail = async ({ to }: { readonly to: string }) => {
    sent.push(to);
    job.close();
    return true;
  };
  job.close();
  job = createReleaseNews({ ...server, mail });
  job.announce({ version: '1.9.2', build: '192' });
  await until(() => sent.length === 50);
  const next = createReleaseNews(server);
  await until(() => server.letters.length === 71);
  next.announce({ version: '1.9.2', build: '192' });
  const all = [...sent, ...server.letters.map(({ to }) => to)];
  assert.deepEqual([all.length, new Set(all).size, await set(false)], [121, 121, 200]);
  next.close();

  const [letter] = server.letters;
  const way = letter?.text.match(/https:\S+key=\w+/)?.[0] ?? '';
  assert.match(letter?.text ?? '', /1\.9\.2/);
  const stopPage = openNewsStopPage(server);
  const visit = (method: string) =>
    stopPage.answer({ method, url: new URL(way), host: '', headers: {}, body: (async function* () {})() });
  const readers = () =>
    Number(server.database.prepare('SELECT count(*) AS count FROM people_release_mail').get()?.count);
  assert.deepEqual([new URL(way).pathname, (await visit('GET')).status, readers()], [NEWS_STOP_PAGE, 200, 121]);
  await visit('POST');
  assert.equal(readers(), 120);
});
