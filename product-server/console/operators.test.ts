import assert from 'node:assert/strict';
import { test } from 'node:test';
import { object, string } from 'valibot';
import { USERS_ACTIONS } from '../../app/shared/console/users-actions.ts';
import type { ServerActions } from '../../app/shared/server-actions.ts';
import { layAccount } from '../../tests/accounts.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { Refused } from '../endpoint.ts';
import { whole } from '../schemas.ts';
import { openLayers } from '../server-actions.ts';
import { changedMeanwhile } from '../settings.ts';
import type { Change } from './operators.ts';

async function openRoom() {
  const server = openAlone<keyof ServerActions>(openLayers, ['Mira=owner', 'Tomek=moderator']);
  const people = { mira: await layAccount(server, 'Mira'), tomek: await layAccount(server, 'Tomek') };
  const member = (name: keyof typeof people) => {
    const { token } = server.accounts.signIn(people[name].id);
    return { token, member: server.memberOf(token) ?? assert.fail() };
  };
  const rows = server.database.prepare(
    'SELECT actor, kind, target, outcome, before, after FROM operator_log ORDER BY number',
  );
  return { ...server, ...people, member, log: () => rows.all().map((row) => ({ ...row })) };
}

test('a change and its row are there together, a refusal leaves its row, and whoever has no role none', async () => {
  const { operators, database, mira, tomek, member, log, accounts, ask } = await openRoom();
  const row = USERS_ACTIONS['admin-user-update'];
  const done: string[] = [];
  database.exec('CREATE TABLE notes (text)');
  const write = (text: string) => database.prepare('INSERT INTO notes VALUES (?)').run(text);
  const takes = object({ text: string() });
  const target = { kind: 'note', id: '1' };
  const answers: Record<string, Change<{ text: string }, object>> = {
    kept: {
      takes,
      run(_, { log, afterwards }) {
        write('kept');
        log(target, 1, 2);
        afterwards(() => done.push('kept'));
        return {};
      },
    },
    refused: {
      takes,
      run(_, { log, afterwards }) {
        write('refused');
        log(target);
        afterwards(() => done.push('refused'));
        throw changedMeanwhile();
      },
    },
    broken: {
      takes,
      run() {
        write('broken');
        throw new Error('Nobody expected that');
      },
    },
    // While this waits, its row says that nobody has seen its end.
    slow: {
      takes,
      async first(_, { log: tell }) {
        tell(target);
        assert.equal(log().at(-1)?.outcome, 'unknown');
        return () => {
          write('slow');
          return {};
        };
      },
    },
  };
  const act = (who: 'mira' | 'tomek', answer: string, fields: object = { text: '' }) =>
    operators.act('admin-user-update', row, answers[answer] ?? assert.fail(), fields, member(who)).then(
      () => 200,
      (error) => (error instanceof Refused ? error.status : 500),
    );
  assert.deepEqual(
    [
      await act('mira', 'kept'),
      await act('mira', 'refused'),
      await act('mira', 'broken'),
      await act('mira', 'slow'),
      await act('mira', 'kept', { text: 1 }),
      await act('tomek', 'kept'),
    ],
    [200, 409, 500, 200, 400, 403],
  );
  const notes = database.prepare('SELECT text FROM notes').all();
  assert.deepEqual([notes.map(({ text }) => text), done], [['kept', 'slow'], ['kept']]);
  const noteRow = { kind: 'note', target: '1', before: null, after: null };
  const emptyRow = { kind: null, target: null, before: null, after: null };
  assert.deepEqual(log(), [
    { ...noteRow, actor: mira.id, outcome: 'ok', before: '1', after: '2' },
    { ...noteRow, actor: mira.id, outcome: 'denied' },
    { ...emptyRow, actor: mira.id, outcome: 'failed' },
    { ...noteRow, actor: mira.id, outcome: 'ok' },
    { ...emptyRow, actor: mira.id, outcome: 'denied' },
    { ...emptyRow, actor: tomek.id, outcome: 'denied' },
  ]);

  const { id } = await layAccount({ accounts, levels: { keepQuiet() {} } as never }, 'Jonas');
  assert.equal((await ask('admin-restrict', {}, accounts.signIn(id).token)).status, 403);
  assert.equal(log().length, 6);
  accounts.remove(mira.id);
  assert.equal(JSON.stringify(log()).includes(mira.id), false);
});

test('a role from the console replaces that of the start, but for owners', async () => {
  const { operators, accounts, ask, mira, tomek, member } = await openRoom();
  const status = async () => {
    const { role, pages, permissions } = await ask('admin-status', {}, member('tomek').token);
    const shown = (pages as string[]).filter((page) => ['users', 'guests', 'console'].includes(page));
    return { role, pages: shown, revision: (permissions as { revision: string }).revision };
  };
  const statusBefore = await status();
  assert.deepEqual([statusBefore.role, statusBefore.pages], ['moderator', ['users', 'guests']]);
  operators.roles.give(tomek.id, 'user');
  operators.roles.give(mira.id, 'user');
  const after = await status();
  assert.deepEqual([after.role, after.pages, operators.rightsOf(mira).role], ['user', [], 'owner']);
  assert.notEqual(after.revision, statusBefore.revision);
  // The next one to take the name is somebody else.
  accounts.remove(mira.id);
  const next = await layAccount({ accounts, levels: { keepQuiet() {} } as never }, 'Mira');
  assert.equal(operators.rightsOf(next).role, 'user');
});

test('a setting refuses who saw an older one, unless nothing changes, and outgrows its old records', async () => {
  const { settings, database } = await openRoom();
  const schema = object({ weight: whole(1, 10), note: string() });
  const of = (shown: typeof schema) => settings.of('weights', shown, { weight: 3, note: '' });
  const xp = of(schema);
  assert.deepEqual(xp.now(), { revision: 1, values: { weight: 3, note: '' }, changed: 0 });
  assert.deepEqual(xp.change(1, { weight: 5 }), { before: { weight: 3, note: '' }, after: { weight: 5, note: '' } });
  assert.throws(() => xp.change(1, { weight: 6 }), { status: 409 });
  xp.change(1, { weight: 5 });
  assert.equal(xp.now().revision, 2);
  database.prepare('UPDATE settings SET record = ?').run('{"weight":50,"gone":1}');
  assert.deepEqual(xp.now().values, { weight: 3, note: '' });
});
