import assert from 'node:assert/strict';
import { test } from 'node:test';
import { PAGES } from '../../app/shared/console/pages.ts';
import type { PageHealth } from '../../app/shared/console/shell-actions.ts';
import type { ServerActions } from '../../app/shared/server-actions.ts';
import { layAccount } from '../../tests/accounts.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { Refused } from '../endpoint.ts';
import { openLayers } from '../server-actions.ts';
import { READ } from './console-answers.ts';
import { shellArea } from './shell-answers.ts';

test('each page that somebody may open is asked how it is, and one that fails spoils no other', async () => {
  const server = openAlone<keyof ServerActions>(openLayers, ['Mira=moderator']);
  const { token } = server.accounts.signIn((await layAccount(server, 'Mira')).id);
  const member = server.memberOf(token) ?? assert.fail();
  const operator = { member, token, rights: server.operators.rightsOf(member), anew: false };
  const fine: PageHealth = { health: 'ok', checkedAt: 5 };
  const waiting: PageHealth = { health: 'attention', checkedAt: 5 };
  const health = {
    users: () => fine,
    guests: () => Promise.reject(new Error('Nobody knows')),
    payments: () => fine,
    reports: () => waiting,
    // Moderators can only read tickets.
    tickets: () => waiting,
  };
  const pagesRead: string[] = [];
  const { answers } = shellArea(server, health, async (page, { anew }) => {
    pagesRead.push(`${page} ${anew}`);
    if (page === 'guests') throw Refused.of('Keine Gäste.');
  });
  assert.deepEqual(await answers['admin-nav-health'].run({}, operator), {
    pages: { users: fine, reports: waiting, tickets: fine },
  });
  const { errors, views } = await answers['admin-refresh-all'].run({}, operator);
  assert.deepEqual([errors, views], [{ guests: 'Keine Gäste.' }, {}]);
  // Other pages come with their areas.
  assert.deepEqual(
    pagesRead.filter((page) => /^(users|guests|system) /.test(page)),
    ['users true', 'guests true'],
  );
});

test('what each page begins with can be read anew', async () => {
  const server = openAlone<keyof ServerActions>(openLayers, ['Mira=owner']);
  const { token } = server.accounts.signIn((await layAccount(server, 'Mira')).id);
  const { errors } = await server.ask('admin-refresh-all', {}, token);
  assert.deepEqual(errors, {});
  const asked = Object.values(PAGES).flatMap(({ action }) => action ?? []);
  assert.deepEqual(
    asked.filter((action) => !Object.hasOwn(READ, action)),
    [],
  );
});
