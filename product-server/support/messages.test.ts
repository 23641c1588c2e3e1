// What operators write, and what pages then hear.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type {
  MessageTargets,
  OperatorMessageDraft,
  OperatorMessagePreview,
  OperatorMessagesOverview,
} from '../../app/shared/console/messages-actions.ts';
import type { ServerActions } from '../../app/shared/server-actions.ts';
import type { OperatorPollReply } from '../../app/shared/support/service-messages.ts';
import { layAccount } from '../../tests/accounts.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { openLayers } from '../server-actions.ts';
import { openMessages } from './messages.ts';

const id = (sign: string) => sign.repeat(32);
const texts = { de: { title: 'Hallo', body: 'Welt' }, en: { title: 'Hello', body: 'World' } };
const EVERYBODY: MessageTargets = {
  mode: 'all',
  userIds: [],
  platforms: ['pcapp', 'webapp', 'website'],
  minVersion: null,
  maxVersion: null,
};
const DRAFT: OperatorMessageDraft = {
  id: '',
  revision: 0,
  texts,
  severity: 'info',
  messageAction: { kind: 'none' },
  targets: EVERYBODY,
  ttl: 86_400,
};

async function open() {
  const server = openAlone<keyof ServerActions>(openLayers, ['Mira=owner', 'Tomek=admin', 'Aylin=admin']);
  const signIn = async (name: string) => {
    const { id } = await layAccount(server, name);
    return { id, token: server.accounts.signIn(id).token };
  };
  const [mira, tomek, aylin, jonas] = [
    await signIn('Mira'),
    await signIn('Tomek'),
    await signIn('Aylin'),
    await signIn('Jonas'),
  ];
  const asker = {
    client: id('1'),
    platform: 'pcapp',
    version: '0.44.2',
    language: 'en',
    capabilities: { operatorMessages: 1, appRepair: 0, nativeWindows: true, checkUpdate: true },
  };
  const poll = async (change: object = {}, token?: string, ask = server.ask) => {
    const request = { ...asker, settingsRevision: -1, events: [], resolved: [], ...change };
    return (await ask('operator-message-poll', request, token)) as unknown as OperatorPollReply;
  };
  const save = async (change: object = {}, token = mira.token) =>
    (await server.ask('admin-operator-messages-save', { ...DRAFT, ...change }, token)) as unknown as {
      id: string;
      revision: number;
      status: number;
    };
  const preview = async ({ id, revision }: { id: string; revision: number }, token = mira.token) =>
    (await server.ask('admin-operator-messages-preview', { id, revision }, token)) as unknown as OperatorMessagePreview;
  return {
    ...server,
    ...{ mira, tomek, aylin, jonas, poll, save, preview },
    titles: async (change?: object, token?: string) => (await poll(change, token)).messages.map(({ title }) => title),
    ack: async (message: string, status = 'acknowledged', token?: string) =>
      (await server.ask('operator-message-ack', { ...asker, message, status }, token)).status,
    async send(change: object = {}, token = mira.token) {
      const { id, revision } = await save(change, token);
      const { digest } = await preview({ id, revision }, token);
      const wanted = { id, revision, digest, confirmed: true };
      assert.equal((await server.ask('admin-operator-messages-send', wanted, token)).status, 200);
      return wanted;
    },
    overview: async (token = mira.token) =>
      (await server.ask('admin-operator-messages', {}, token)) as unknown as OperatorMessagesOverview,
  };
}

test('a message comes to whom it is for, the most urgent first, until it is confirmed, withdrawn or old', async () => {
  const server = await open();
  const { ack, ask, jonas, mira, overview, pass, send, titles, poll } = server;
  const named = (title: string, more: object = {}) => ({ texts: { de: { title, body: 'Text' } }, ...more });
  const to = (change: object) => ({ targets: { ...EVERYBODY, ...change } });
  const a = await send(named('a', { ttl: 3600 }));
  const link = { kind: 'link', href: '/ANLEITUNG.fr.html#update' };
  const b = await send(named('b', { severity: 'critical', messageAction: link }));
  await send(named('c', to({ mode: 'users', userIds: [jonas.id] })));
  await send(named('d', to({ platforms: ['website'] })));
  await send(named('e', to({ minVersion: '0.44.10' })));
  assert.deepEqual(await titles(), ['b', 'a']);
  assert.deepEqual(await titles({ platform: 'website', version: null }), ['b', 'a', 'd']);
  assert.deepEqual(await titles({ version: '0.45.0' }), ['b', 'a', 'e']);
  assert.deepEqual((await titles({}, jonas.token)).sort(), ['a', 'b', 'c']);

  assert.equal(await ack(a.id, 'shown'), 200);
  assert.deepEqual(
    [await ack(a.id), await ack(a.id), await ack(id('9')), await ack(a.id, 'read')],
    [200, 200, 404, 400],
  );
  for (const status of ['shown', 'action-clicked', 'action-succeeded', 'acknowledged']) {
    await ack(a.id, status, jonas.token);
  }
  assert.deepEqual([await titles(), await titles({ client: id('2') })], [['b'], ['b', 'a']]);
  const row = (await overview()).messages.find((each) => each.id === a.id);
  assert.deepEqual(row?.delivery, {
    offered: 3,
    shown: 2,
    acknowledged: 2,
    dismissed: 1,
    actionClicked: 1,
    actionSucceeded: 1,
    actionFailed: 0,
  });
  // The first answer was lost.
  for (const _ of [1, 2]) assert.equal((await ask('admin-operator-messages-cancel', b, mira.token)).status, 200);
  const { messages, revoked } = await poll({ client: id('2') });
  assert.deepEqual([messages.map(({ title }) => title), revoked], [['a'], [b.id]]);
  pass(3_600_000);
  assert.deepEqual(await titles({ client: id('2') }), []);
  // Later, only the sums are left.
  pass(7 * 86_400_000);
  const { forgetting } = openMessages(server);
  forgetting.begin();
  forgetting.close();
  assert.deepEqual(server.database.prepare('SELECT * FROM service_message_receipts').all(), []);
  assert.equal((await overview()).messages.find((each) => each.id === a.id)?.delivery.acknowledged, 2);
});

test('a translation that was only begun reaches nobody', async () => {
  const { send, titles } = await open();
  await send({ texts: { de: texts.de, en: { title: 'Hello', body: ' ' } } });
  assert.deepEqual(await titles(), ['Hallo']);
});

test('what goes out is what the preview showed, once', async () => {
  const { accounts, ask, jonas, mira, preview, save, overview } = await open();
  const half = { de: texts.de, en: { title: 'Hello', body: ' ' }, fr: { title: 'Salut', body: 'Le monde' } };
  const users = { ...EVERYBODY, mode: 'users', userIds: [jonas.id, mira.id] };
  const first = await save({ texts: half, targets: users });
  const again = await save({ texts: half, targets: users });
  assert.deepEqual([first.id, first.revision], [again.id, again.revision]);
  const shown = await preview(first);
  assert.deepEqual(Object.keys(shown.preview.texts), ['de', 'fr']);
  assert.deepEqual((await overview()).messages[0]?.texts.en, { title: 'Hello', body: '' }, 'what was begun stays');
  const send = async (digest: string, revision = first.revision) =>
    (await ask('admin-operator-messages-send', { id: first.id, revision, digest, confirmed: true }, mira.token)).status;

  const changed = await save({ ...first, texts, targets: users });
  assert.equal(changed.revision, first.revision + 1);
  assert.equal((await save({ ...first, texts: half, targets: users })).status, 409);
  assert.equal(await send(shown.digest), 409);
  const { digest } = await preview(changed);
  accounts.remove(jonas.id);
  assert.equal(await send(digest, changed.revision), 409, 'somebody left since');
  const newest = (await preview(changed)).digest;
  assert.deepEqual([await send(newest, changed.revision), await send(newest, changed.revision)], [200, 200]);
  assert.equal((await save({ ...changed, texts: half })).status, 409);
  const [row] = (await overview()).messages;
  assert.deepEqual([row?.status, row?.targets.userIds], ['published', [mira.id]]);

  const { revision, values } = (await overview()).settings;
  const paused = { revision, values: { ...values, enabled: false } };
  assert.equal((await ask('admin-operator-messages-settings', paused, mira.token)).status, 200);
  assert.match((await preview(changed)).notice, /insgesamt ausgeschaltet/);
});

test('administrators write to chosen accounts, and know only their own messages', async () => {
  const { ask, aylin, jonas, tomek, overview, preview, save, send } = await open();
  await send();
  assert.equal((await save({}, tomek.token)).status, 403);
  assert.equal((await save({ messageAction: { kind: 'link', href: '' } })).status, 400);
  const users = { ...EVERYBODY, mode: 'users', userIds: [jonas.id] };
  assert.equal((await save({ targets: { ...users, userIds: [id('0')] } }, tomek.token)).status, 400);
  const own = await save({ targets: users }, tomek.token);
  const { messages, canManageRules } = await overview(tomek.token);
  assert.deepEqual([messages.map((each) => each.id), canManageRules], [[own.id], false]);
  assert.deepEqual([(await overview(aylin.token)).messages, (await overview()).messages.length], [[], 2]);
  const { digest, receivers } = await preview(own, tomek.token);
  assert.deepEqual(receivers, ['Jonas']);
  for (const action of ['preview', 'send', 'cancel'] as const) {
    const wanted = { id: own.id, revision: own.revision, ...(action === 'send' && { digest, confirmed: true }) };
    assert.equal((await ask(`admin-operator-messages-${action}`, wanted, aylin.token)).status, 404);
  }
  const { settings } = await overview();
  assert.equal((await ask('admin-operator-messages-settings', settings, tomek.token)).status, 403);
});

test('a stranger who makes up pages leaves only so many, and each hears what is for it', async () => {
  const { askFrom, operatorMessages, poll, send } = await open();
  await send();
  const stranger = askFrom('stranger');
  const made = (at: number) => at.toString(16).padStart(32, '0');
  // Each page leaves itself and three errors.
  const flood = Array.from({ length: 510 }, (_, at) => {
    const events = [1, 2, 3].map((sign) => ({ id: made(at * 10 + sign), code: 'server-slow' }));
    return poll({ client: made(at), events }, undefined, stranger);
  });
  assert.equal((await Promise.all(flood)).at(-1)?.messages.length, 1);
  assert.equal(operatorMessages.receivers.all().length, 500);
  await poll({ client: id('f') });
  assert.equal(operatorMessages.receivers.all().length, 501, 'nobody else is left out');
});

test('a reported error brings its page one message, as often as its rule allows', async () => {
  const { ask, mira, overview, pass, poll, titles } = await open();
  const report = (sign: string, code = 'update-failed', more = {}) => ({ events: [{ id: id(sign), code, ...more }] });
  assert.deepEqual(await titles(report('0')), [], 'all rules begin off');
  const { revision, values } = (await overview()).settings;
  const rule = {
    enabled: true,
    template: 'update-failed',
    cooldownSeconds: 300,
    ttlSeconds: 600,
    platforms: ['pcapp'],
  };
  const rules = { ...values.rules, 'update-failed': rule, 'server-slow': rule };
  const set = async (given: object, seen = revision) =>
    (await ask('admin-operator-messages-settings', { revision: seen, values: { ...values, ...given } }, mira.token))
      .status;
  assert.equal(await set({ rules: { 'update-failed': { ...rule, template: 'gone' } } }), 400);
  const nowhere = { kind: 'link', href: ' ' };
  const [template] = Object.values(values.templates);
  assert.equal(
    await set({ templates: { ...values.templates, [String(template?.id)]: { ...template, action: nowhere } } }),
    400,
  );
  assert.equal(await set({ maxAutomaticPerHour: 2, rules }), 200);
  assert.equal(await set({ maxAutomaticPerHour: 4, rules }), 409);

  assert.deepEqual(await titles({ ...report('f'), platform: 'website' }), []);
  const first = await poll(report('a'));
  const [message] = first.messages;
  assert.deepEqual(
    [message?.kind, message?.errorCode, message?.expires, message?.language],
    ['automatic', 'update-failed', first.serverTime + 600, 'en'],
  );
  assert.equal((await poll({ settingsRevision: first.settingsRevision })).rules, undefined);
  assert.deepEqual(await titles({ client: id('2') }), [], 'another page hears nothing of it');
  // The answer was lost, and the same error happened again too soon.
  assert.equal((await titles(report('a'))).length, 1);
  assert.equal((await titles(report('b'))).length, 1);
  pass(301_000);
  assert.equal((await titles(report('c', 'server-slow'))).length, 2);
  assert.equal((await titles(report('d'))).length, 2, 'no third one within the hour');
  assert.equal((await titles({ resolved: ['update-failed'] })).length, 1);
  const { automatic, events } = await overview();
  assert.deepEqual(
    automatic.map(({ error_code, status }) => [error_code, status]),
    [
      ['server-slow', 'published'],
      ['update-failed', 'resolved'],
    ],
  );
  assert.deepEqual(
    events.map(({ code, count }) => [code, count]),
    [
      ['update-failed', 5],
      ['server-slow', 1],
    ],
  );
});
