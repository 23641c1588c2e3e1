// Operators look through all that there is. Members ask other threads, so nobody waits behind them.
import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { DatabaseSync } from 'node:sqlite';
import { test } from 'node:test';
import type { Trait } from '../../app/shared/action-traits.ts';
import { SERVER_ACTIONS, type ServerActions } from '../../app/shared/server-actions.ts';
import { layAccount } from '../../tests/accounts.ts';
import { openAlone } from '../../tests/endpoint.ts';
import type { Read } from '../read-thread.ts';
import { openLayers } from '../server-actions.ts';

const HOUR = 3_600_000;
/** As the app sends them. */
const requests = readFileSync(new URL('../last-release.txt', import.meta.url), 'utf8')
  .trim()
  .split('\n')
  .filter((line) => line.startsWith('/layers.php '))
  .map((line) => JSON.parse(line.replace('/layers.php ', '')) as { action: keyof ServerActions });

test('operators and members ask the database in different threads', async () => {
  const database = new DatabaseSync(':memory:');
  let asked = { members: 0, operators: 0 };
  const readersOf = (who: keyof typeof asked) => {
    const read: Read = async (sql, ...values) => {
      asked[who]++;
      return database.prepare(sql).all(...values);
    };
    return { read, search: read, scan: read };
  };
  const readers = { ...readersOf('members'), operatorReaders: readersOf('operators') };
  const server = openAlone<keyof ServerActions>(openLayers, ['Mira=owner'], { database, ...readers });
  const { id } = await layAccount(server, 'Mira');
  const { token } = server.accounts.signIn(id);
  const inWrongThread: string[] = [];
  const total = { members: 0, operators: 0 };
  for (const { action, ...fields } of requests) {
    const trait: Trait = SERVER_ACTIONS[action];
    const isOperators = trait.for === 'operator';
    asked = { members: 0, operators: 0 };
    await server.ask(action, fields, token);
    total.members += asked.members;
    total.operators += asked.operators;
    if (isOperators ? asked.members : asked.operators) inWrongThread.push(action);
    server.pass(HOUR);
  }
  assert.deepEqual(inWrongThread, []);
  assert.ok(Math.min(total.members, total.operators) > 20, `Hardly anybody asked: ${JSON.stringify(total)}`);
});
