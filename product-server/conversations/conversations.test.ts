import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { MessagePage } from '../../app/shared/conversations/conversation-actions.ts';
import type { Conversation } from '../../app/shared/conversations/conversations.ts';
import type { ServerActions } from '../../app/shared/server-actions.ts';
import { layAccount } from '../../tests/accounts.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { openLayers } from '../server-actions.ts';

async function openTalks(parts: Parameters<typeof openAlone>[2] = {}) {
  const server = openAlone<keyof ServerActions>(openLayers, [], parts);
  async function person(username: string) {
    const { id } = await layAccount(server, username);
    const { token } = server.accounts.signIn(id);
    const ask = (action: keyof ServerActions, fields: object = {}) => server.ask(action, fields, token);
    return {
      id,
      username,
      ask,
      all: async () => (await ask('conversations')).items as readonly Conversation[],
      page: async (conversation: string, more: object = {}) =>
        (await ask('messages', { conversation, ...more })) as unknown as MessagePage & { status: number },
      say: async (conversation: string, body: string) =>
        (await ask('message-send', { conversation, body, files: [] })).status,
      manage: async (conversation: string, operation: string, more: object = {}) =>
        (await ask('conversation-manage', { conversation, operation, ...more })).status,
    };
  }
  return { server, mira: await person('Mira'), jonas: await person('Jonas'), lea: await person('Lea') };
}

test('two people have one private conversation, and the other hears of it with its first message', async () => {
  const { server, mira, jonas, lea } = await openTalks();
  const { id } = await mira.ask('conversation-create', { type: 'dm', username: 'jonas' });
  const conversation = String(id);
  assert.deepEqual([(await mira.all()).length, (await jonas.all()).length], [1, 0]);
  assert.equal((await jonas.page(conversation)).status, 404);
  assert.equal(await mira.say(conversation, ' Hallo '), 200);
  const [seen] = await jonas.all();
  assert.deepEqual([seen?.id, seen?.unread], [conversation, 1]);
  assert.equal((await jonas.ask('conversation-create', { type: 'dm', username: 'Mira' })).id, conversation);
  assert.equal((await lea.page(conversation)).status, 404);

  const page = await jonas.page(conversation);
  assert.deepEqual(
    page.items?.map(({ body }) => body),
    [' Hallo '],
  );
  assert.equal((await jonas.page(conversation, { headRevision: page.headRevision })).notModified, true);
  // This message comes after what Jonas was given.
  const requestId = 'a'.repeat(32);
  await mira.ask('message-send', { conversation, body: 'Noch etwas', files: [], requestId });
  await jonas.ask('conversation-read', { conversation });
  assert.equal((await jonas.all())[0]?.unread, 1);
  // Its author's apps know it by the request that brought it.
  const lastOf = async (reader: typeof mira) => (await reader.page(conversation)).items?.at(-1);
  assert.deepEqual([(await lastOf(mira))?.requestId, (await lastOf(jonas))?.requestId], [requestId, undefined]);
  const { unread, unreadInLayers } = await jonas.ask('notifications');
  assert.deepEqual([unread, unreadInLayers], [1, 0]);

  server.blockedPeople.set(`u:${jonas.id}`, `u:${mira.id}`, true);
  const refusal = async ({ ask }: typeof mira) =>
    (await ask('message-send', { conversation, body: 'Bist du da?', files: [] })).error;
  assert.deepEqual(
    [await refusal(mira), await refusal(jonas)],
    [
      'Diese Person nimmt gerade keine privaten Nachrichten an.',
      'Du hast diese Person blockiert. In ihrem Profil hebst du das auf.',
    ],
  );
  assert.equal((await mira.page(conversation)).items?.length, 2);
  server.accounts.remove(mira.id);
  assert.equal((await jonas.all())[0]?.name, 'Gelöschtes Konto');
  const unheard = await jonas.ask('message-send', { conversation, body: 'Noch da?', files: [] });
  assert.equal(unheard.error, 'Dieses Konto gibt es nicht.');
  assert.deepEqual(
    (await jonas.page(conversation)).items?.map(({ deleted, body }) => [deleted, body]),
    [
      [true, ''],
      [true, ''],
    ],
  );
});

test('readers of old pages learn that a message has gone or is back, and nothing of new ones', async () => {
  const { server, mira, jonas } = await openTalks();
  const conversation = String((await mira.ask('conversation-create', { type: 'group', name: 'Elbe-Runde' })).id);
  await mira.manage(conversation, 'invite', { username: 'Jonas' });
  await jonas.manage(conversation, 'accept');
  const revision = async () => (await jonas.page(conversation)).goneRevision;
  const first = await revision();
  await mira.say(conversation, 'Hallo');
  assert.equal(await revision(), first);
  const [hello] = (await mira.page(conversation)).items ?? [];
  server.blockedPeople.set(`u:${jonas.id}`, `u:${mira.id}`, true);
  assert.notEqual(await revision(), first);
  server.blockedPeople.set(`u:${jonas.id}`, `u:${mira.id}`, false);
  assert.equal(await revision(), first);
  await mira.ask('message-delete', { conversation, id: hello?.id });
  assert.notEqual(await revision(), first);
});

test('somebody who lets nobody write to them hears only from those whom they wrote to', async () => {
  const { server, mira, jonas } = await openTalks();
  const conversation = String((await mira.ask('conversation-create', { type: 'dm', username: 'Jonas' })).id);
  assert.equal(await mira.say(conversation, 'Hallo'), 200);
  const settings = server.people.profiles.of(server.accounts.find(jonas.id) ?? assert.fail());
  server.people.profiles.save(jonas.id, { ...settings, messages: 'nobody' });
  const again = () => mira.say(conversation, 'Warum antwortest du nicht?');
  assert.deepEqual([await again(), await jonas.say(conversation, 'Darum'), await again()], [403, 200, 200]);
});

test('somebody who chose that only friends write to them, or invite them, is asked by no stranger', async () => {
  const { server, mira, jonas, lea } = await openTalks();
  await lea.ask('friendship', { user: mira.id, operation: 'request' });
  await mira.ask('friendship', { user: lea.id, operation: 'accept' });
  const settings = server.people.profiles.of(server.accounts.find(mira.id) ?? assert.fail());
  async function approach({ ask, manage }: typeof mira) {
    const { id } = await ask('conversation-create', { type: 'group', name: 'Chor' });
    const { status } = await ask('conversation-create', { type: 'dm', username: 'Mira' });
    return { write: status, invite: await manage(String(id), 'invite', { username: 'Mira' }) };
  }
  for (const [messages, groupInvitations, write, invite] of [
    ['friends', 'everyone', 403, 200],
    ['everyone', 'friends', 200, 403],
  ] as const) {
    server.people.profiles.save(mira.id, { ...settings, messages, groupInvitations });
    assert.deepEqual(await approach(jonas), { write, invite }, `a stranger, messages: ${messages}`);
    assert.deepEqual(await approach(lea), { write: 200, invite: 200 }, `a friend, messages: ${messages}`);
  }
});

test('what is too long, or says nothing, is refused in words that help', async () => {
  const { mira } = await openTalks();
  const begin = (name: string) => mira.ask('conversation-create', { type: 'group', name });
  const { id: conversation } = await begin('x'.repeat(100));
  const say = (body: string) => mira.ask('message-send', { conversation, body, files: [] });
  const refusals = [await begin('  '), await begin('x'.repeat(101)), await say('x'.repeat(10_001)), await say(' ')];
  assert.deepEqual(
    refusals.map(({ error }) => error),
    [
      'Bitte einen Gruppennamen mit 1 bis 100 Zeichen eingeben.',
      'Bitte einen Gruppennamen mit 1 bis 100 Zeichen eingeben.',
      'Bitte höchstens 10.000 Zeichen eingeben.',
      'Schreibe etwas, oder hänge eine Datei an.',
    ],
  );
  assert.equal((await say('x'.repeat(10_000))).status, 200);
});

test('on a nearly full disk, there is still room for short messages', async () => {
  let percent = 6;
  const { mira } = await openTalks({ disk: async () => ({ free: 1e9, total: 1e11, percent }) });
  const { id: conversation } = await mira.ask('conversation-create', { type: 'group', name: 'Garten' });
  const say = (length: number, requestId: string) =>
    mira.ask('message-send', { conversation, body: 'x'.repeat(length), files: [], requestId });
  const [first, second, third] = ['1', '2', '3'].map((digit) => digit.repeat(32));
  assert.equal((await say(1001, first ?? '')).status, 200);
  percent = 4;
  assert.deepEqual(await say(1001, second ?? ''), {
    status: 413,
    error: 'Der Server hat fast keinen Platz mehr. Bitte schreib höchstens 1.000 Zeichen.',
  });
  assert.equal((await say(1000, third ?? '')).status, 200);
  assert.equal((await say(1001, first ?? '')).sequence, 1, 'the answer was lost, and the message is there');
});

test('a group belongs to who is in it', async () => {
  const { server, mira, jonas, lea } = await openTalks();
  const group = String((await mira.ask('conversation-create', { type: 'group', name: 'Chor' })).id);
  await mira.say(group, 'Willkommen');
  for (const [act, status] of [
    [() => jonas.manage(group, 'accept'), 404],
    [() => mira.manage(group, 'invite', { username: 'Jonas ' }), 200],
    [() => mira.manage(group, 'invite', { username: 'Jonas' }), 200],
    [() => jonas.page(group).then((page) => page.status), 403],
    [() => jonas.say(group, 'Hallo'), 403],
    [() => mira.manage(group, 'transfer', { username: 'Jonas' }), 409],
    [() => jonas.manage(group, 'accept'), 200],
    [() => jonas.page(group).then((page) => page.status), 200],
    [() => mira.manage(group, 'invite', { username: 'Jonas' }), 409],
    // An invitation that was taken can't be declined any more.
    [() => jonas.manage(group, 'decline'), 409],
    [() => jonas.page(group).then((page) => page.status), 200],
    [() => jonas.manage(group, 'rename', { name: 'Band' }), 403],
    [() => jonas.manage(group, 'invite', { username: 'Lea' }), 403],
    [() => mira.manage(group, 'invite', { username: 'Lea' }), 200],
    [() => lea.manage(group, 'decline'), 200],
    [() => lea.manage(group, 'accept'), 404],
    [() => mira.manage(group, 'invite', { username: 'Lea' }), 200],
    [() => lea.manage(group, 'accept'), 200],
    [() => mira.manage(group, 'transfer', { username: 'Jonas' }), 200],
    [() => mira.manage(group, 'transfer', { username: 'Jonas' }), 200],
    [() => mira.manage(group, 'rename', { name: 'Duo' }), 403],
    [() => jonas.manage(group, 'transfer', { username: 'Mira' }), 200],
    [() => mira.manage(group, 'leave'), 200],
    // The longest member leads now.
    [() => jonas.manage(group, 'rename', { name: 'Band' }), 200],
    [() => jonas.manage(group, 'remove', { username: 'Lea' }), 200],
    [() => jonas.manage(group, 'remove', { username: 'Lea' }), 200],
    [() => lea.page(group).then((page) => page.status), 404],
    [() => mira.say(group, 'Noch da?'), 404],
  ] as const) {
    assert.equal(await act(), status, String(act));
  }
  assert.equal((await lea.ask('notifications')).unread, 0);
  server.accounts.remove(jonas.id);
  assert.equal(server.database.prepare('SELECT count(*) AS count FROM conversations').get()?.count, 0);
});

test('a found message shows what was looked for, however late it says that', async () => {
  const { mira } = await openTalks();
  const group = String((await mira.ask('conversation-create', { type: 'group', name: 'Chor' })).id);
  const long =
    'Wer am Samstag mitkommt, bringt bitte Wasser und feste Schuhe mit: Es geht auf den Falkengrat, um acht.';
  await mira.say(group, long);
  await mira.say(group, `${'長い道'.repeat(9)}の終わり`);
  for (const [query, shown] of [
    ['wer AM', long],
    ['falkengrat', '… Es geht auf den Falkengrat, um acht.'],
    ['終わり', `… 道${'長い道'.repeat(6)}の終わり`],
  ] as const) {
    const { items } = await mira.ask('message-search', { query, offset: 0 });
    assert.deepEqual(
      (items as { body: string }[]).map(({ body }) => body),
      [shown],
    );
  }
});

test('somebody who is blocked falls silent in groups, without count, notice or trace in a search', async () => {
  const { server, mira, jonas } = await openTalks();
  const group = String((await mira.ask('conversation-create', { type: 'group', name: 'Chor' })).id);
  await mira.manage(group, 'invite', { username: 'Jonas' });
  await jonas.manage(group, 'accept');
  const found = async () =>
    ((await jonas.ask('message-search', { query: 'ÜBER', offset: 0 })).items as object[]).length;
  await mira.say(group, 'Darüber reden wir');
  assert.equal(await found(), 1);
  server.blockedPeople.set(`u:${jonas.id}`, `u:${mira.id}`, true);
  await mira.say(group, 'Darüber auch');
  assert.equal(await found(), 0);
  assert.equal((await jonas.all())[0]?.unread, 0);
  assert.ok((await jonas.page(group)).items?.every(({ deleted, body }) => deleted && !body));
});

test('nobody drowns in one person’s invitations, and who is blocked has none', async () => {
  const { server, mira, jonas } = await openTalks();
  const statuses: number[] = [];
  for (let at = 0; at < 21; at++) {
    const { id } = await mira.ask('conversation-create', { type: 'group', name: `Chor ${at}` });
    statuses.push(await mira.manage(String(id), 'invite', { username: 'Jonas' }));
  }
  assert.deepEqual(statuses, [...Array(20).fill(200), 403]);
  assert.equal((await jonas.all()).length, 20);
  server.blockedPeople.set(`u:${jonas.id}`, `u:${mira.id}`, true);
  assert.deepEqual(await jonas.all(), []);
});

test('who is blocked comes into no group any more by an invitation from before', async () => {
  const { server, mira, jonas, lea } = await openTalks();
  const group = String((await mira.ask('conversation-create', { type: 'group', name: 'Chor' })).id);
  for (const { username } of [jonas, lea]) await mira.manage(group, 'invite', { username });
  await lea.manage(group, 'accept');
  for (const { id } of [jonas, lea]) server.blockedPeople.set(`u:${mira.id}`, `u:${id}`, true);
  assert.deepEqual([await jonas.manage(group, 'accept'), await jonas.all()], [404, []]);
  assert.equal((await jonas.ask('notifications')).unread, 0);
  // Members stay: the group is theirs, too.
  assert.equal((await lea.page(group)).status, 200);
});
