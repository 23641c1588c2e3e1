// Work on the main thread can't be interrupted. So whatever people send has a length, and the dearest request of each
// action takes a moment. Who adds one without a length finds its name here.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { GenericSchema } from 'valibot';
import { ACCOUNT_ACTIONS } from '../app/shared/account/account-actions.ts';
import type { Trait } from '../app/shared/action-traits.ts';
import { SERVER_ACTIONS } from '../app/shared/server-actions.ts';
import { layAccount } from '../tests/accounts.ts';
import { dearest } from '../tests/dearest-request.ts';
import { askAt, openAlone } from '../tests/endpoint.ts';
import { accountAnswers, openAccount } from './account/actions.ts';
import { createRights } from './conversations/rights.ts';
import { openLayers, serverAnswers } from './server-actions.ts';

const server = openAlone(openLayers);
const traits: Readonly<Record<string, Trait>> = { ...SERVER_ACTIONS, ...ACCOUNT_ACTIONS };
const rowsOf = (answers: object) =>
  Object.entries(answers as Readonly<Record<string, { readonly takes: GenericSchema }>>)
    // What operators send is looked at behind their own door.
    .filter(([action]) => ['anybody', 'member'].includes(traits[action]?.for ?? ''))
    .map(([action, { takes }]) => ({ action, takes }));
const tables = [
  { ask: server.ask, rows: rowsOf(serverAnswers(server, createRights(server, server.people.consent))) },
  { ask: askAt(openAccount(server)), rows: rowsOf(accountAnswers(server)) },
];

test('every list that people send has a length', () => {
  const withoutLength: string[] = [];
  for (const { action, takes } of tables.flatMap(({ rows }) => rows)) {
    dearest(takes, (field) => withoutLength.push(`${action}: ${field}`));
  }
  assert.deepEqual(withoutLength, []);
});

/** How long this thread works, in milliseconds: others on this machine don't count. */
async function timeOf(work: () => unknown): Promise<number> {
  const before = process.threadCpuUsage();
  await work();
  const { user, system } = process.threadCpuUsage(before);
  return (user + system) / 1000;
}
const text = JSON.stringify(Array.from({ length: 50_000 }, (_, number) => ({ number, title: `Schuhe ${number}` })));

test('the dearest request of each action takes a moment', async () => {
  const { token } = server.accounts.signIn((await layAccount(server, 'Mira')).id);
  const tooDear: string[] = [];
  for (const { ask, rows } of tables) {
    for (const { action, takes } of rows) {
      const fields = { ...(dearest(takes) as object), anonymous: false };
      const ratios: number[] = [];
      // The first ones are slower, and now and then the memory is cleaned up.
      while (ratios.length < 5 && !((ratios.at(-1) ?? 2) < 2)) {
        server.pass(60_000);
        const took = await timeOf(() => ask(action as never, fields, token));
        // Some 20 ms on a usual machine.
        ratios.push(took / (await timeOf(() => JSON.parse(text))));
      }
      if ((ratios.at(-1) ?? 0) >= 2) tooDear.push(`${action}: ${ratios.map((ratio) => ratio.toFixed(1))}`);
    }
  }
  assert.deepEqual(tooDear, []);
});
