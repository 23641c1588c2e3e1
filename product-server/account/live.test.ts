// Accounts on the running server, beside its chat.
import assert from 'node:assert/strict';
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { test } from 'node:test';
import { OFFICIAL_CHAT } from '../../app/shared/build-settings.ts';
import type { ServerMessage } from '../../app/shared/chat/chat-protocol.ts';
import { GLOBAL_ROOM } from '../../app/shared/chat/global-room.ts';
import { createFetch, jsonOf } from '../../platform/network/client.ts';
import { askAs, layAccount, mailedCode, PERSONAL_DATA } from '../../tests/accounts.ts';
import { temporary } from '../../tests/temporary.ts';
import { until } from '../../tests/waiting.ts';
import { type ProductServer, startProductServer } from '../server.ts';

type Answer = Readonly<Record<string, unknown>> & { readonly status: number };

function clientOf(server: ProductServer) {
  const fetch = createFetch(server.mapping);
  const ask = async (path: string, fields: object, token?: unknown): Promise<Answer> => {
    const headers: Record<string, string> = token ? { Authorization: `Bearer ${token}` } : {};
    const url = new URL(path, OFFICIAL_CHAT).href;
    const reply = await fetch({
      url,
      method: 'POST',
      headers,
      body: JSON.stringify(fields),
      timeout: 60_000,
      limit: 1e6,
    });
    return { ...(jsonOf(reply) as object), status: reply.status };
  };
  const auth = (action: string, fields: object = {}, token?: unknown) => ask('auth.php', { action, ...fields }, token);
  /** Joins the community chat. */
  async function join(token?: unknown) {
    const { session, events } = await ask('api.php', { action: 'hello' }, token);
    const say = async (message: object, as = token) => {
      const fields = { action: 'dispatch', session, since: 0, message };
      const { status, events = [] } = await ask('api.php', fields, as);
      return { status, heard: events as ServerMessage[] };
    };
    await say({ type: 'sync', rooms: [GLOBAL_ROOM], contexts: {} });
    return { say, heard: events as ServerMessage[] };
  }
  return { auth, join };
}

test('a member chats under the name of the account, and all of it goes with the account', async (t) => {
  const dataDir = temporary();
  const server = await startProductServer({ dataDir });
  t.after(server.close);
  const { auth, join: enter } = clientOf(server);
  const { id, email, password, username } = await layAccount(server, 'Mira');
  const { token, user } = await auth('login', { email, password });
  const mira = await enter(token);
  assert.deepEqual(mira.heard[0]?.type === 'welcome' && mira.heard[0].account, user);
  await mira.say({ type: 'profile', name: 'Jonas' });
  const { heard } = await mira.say({ type: 'chat', room: GLOBAL_ROOM, text: 'Hallo' });
  const written = heard.findLast((event) => event.type === 'message')?.message ?? assert.fail();
  assert.deepEqual([written.name, written.accountId], ['Mira', id]);
  // Without the token, the session is nobody's.
  assert.equal((await mira.say({ type: 'chat', room: GLOBAL_ROOM, text: 'x' }, '')).status, 401);
  await mira.say({ type: 'guest-contact', operation: 'block', peer: `g:${'0'.repeat(32)}`, value: true });

  const another = askAs(server, (await layAccount(server, 'Aylin', { profile: { firstName: 'Aylin' } })).id);
  const rated = { kind: 'user', target: id };
  for (const values of [{ kindness: 4 }, {}, { kindness: 2 }]) {
    assert.equal((await another('rating-set', { ...rated, values })).status, 200);
  }
  const shared = { ...rated, body: 'Lest sie!', audience: 'public', requestId: 'a'.repeat(32) };
  assert.equal((await another('profile-share', shared)).status, 200);

  const jonas = await enter();
  const wrong = { currentPassword: password, confirmUsername: 'mira' };
  assert.equal((await auth('delete', wrong, token)).status, 400);
  assert.equal((await auth('delete', { ...wrong, confirmUsername: username }, token)).status, 200);
  assert.equal((await mira.say({ type: 'profile', name: 'x' })).status, 401);
  const ended = { status: 401, error: 'Anmeldung abgelaufen. Bitte erneut anmelden.', accountDeleted: true };
  assert.partialDeepStrictEqual(await auth('me', {}, token), ended, 'or its app would ask her to sign in again');
  const told = (await jonas.say({ type: 'participants', room: GLOBAL_ROOM })).heard;
  assert.ok(told.some((event) => event.type === 'message-deleted' && event.id === written.id));
  const database = new DatabaseSync(join(dataDir, 'server.sqlite'));
  t.after(() => database.close());
  const tables = database.prepare("SELECT name FROM sqlite_schema WHERE type = 'table'").all();
  const left = tables.filter(({ name }) => {
    const rows = JSON.stringify(database.prepare(`SELECT * FROM ${name}`).all());
    return [id, email, username].some((trace) => rows.includes(trace));
  });
  assert.deepEqual(left, []);
});

test('passwords, tokens and codes stand nowhere but in the mails', async (t) => {
  const dataDir = temporary();
  const server = await startProductServer({ dataDir });
  let closing: Promise<void> | undefined;
  const close = () => (closing ??= server.close());
  t.after(close);
  const { auth } = clientOf(server);
  const email = 'mira@post.example';
  const password = 'Pfefferminztee';
  const fields = { email, username: 'Mira', password, passwordConfirmation: password, profile: PERSONAL_DATA };
  const { requestId } = await auth('register-code', { ...fields, profileVersion: 2, accountType: 'private' });
  const code = await mailedCode(server, email);
  const { token } = await auth('code-login', { requestId, code });
  assert.match(String(token), /^[0-9a-f]{64}$/);
  // By then, no file comes or goes any more.
  await until(() => readdirSync(dataDir).includes('mail.jsonl') && !readdirSync(dataDir).includes('mail.jsonl.next'));
  const files = () => readdirSync(dataDir, { recursive: true, withFileTypes: true }).filter((file) => file.isFile());
  const telling = (...secrets: readonly unknown[]) =>
    files()
      .filter(({ parentPath, name }) => {
        const content = readFileSync(join(parentPath, name), 'latin1');
        return secrets.some((secret) => content.includes(String(secret)));
      })
      .map(({ name }) => name);
  assert.deepEqual(telling(password, token), []);
  await close();
  assert.deepEqual(telling(password, token), []);
  assert.deepEqual(telling(`"code":"${code}"`, ` ${code}`), ['mail.jsonl']);
  assert.equal(statSync(join(dataDir, 'mail.jsonl')).mode & 0o777, 0o600);
});

test('twenty sign-ins at once hold up no chat message', async (t) => {
  const server = await startProductServer({ dataDir: temporary() });
  t.after(server.close);
  const chat = await clientOf(server).join();
  const { auth } = clientOf(server);
  let done = 0;
  const signIns = Array.from({ length: 20 }, async (_, index) => {
    await auth('login', { email: `${index}@post.example`, password: 'x' });
    done++;
  });
  // By then, all sign-ins are under way, and the first one is done.
  await Promise.race(signIns);
  const { heard } = await chat.say({ type: 'chat', room: GLOBAL_ROOM, text: 'Hallo' });
  assert.ok(heard.some((event) => event.type === 'message'));
  assert.ok(done < 10, `${done} sign-ins came first`);
  await Promise.all(signIns);
});
