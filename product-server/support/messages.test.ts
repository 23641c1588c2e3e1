// What the operators write into their file, and what pages then hear.
import assert from 'node:assert/strict';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import type { OperatorPollReply } from '../../app/shared/support/service-messages.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { openLayers } from '../layers/actions.ts';

const id = (sign: string) => sign.repeat(32);
const texts = { de: { title: 'Hallo', body: 'Welt' }, en: { title: 'Hello', body: 'World' } };

function open() {
  const ground = openAlone<'operator-message-poll' | 'operator-message-ack'>(openLayers);
  const asker = {
    client: id('1'),
    platform: 'pcapp',
    version: '0.44.2',
    language: 'en',
    capabilities: { operatorMessages: 1, appRepair: 0, nativeWindows: true, checkUpdate: true },
  };
  const poll = async (change: object = {}) => {
    const request = { ...asker, settingsRevision: -1, events: [], resolved: [], ...change };
    return (await ground.ask('operator-message-poll', request)) as unknown as OperatorPollReply;
  };
  return {
    ...ground,
    write: (said: object | string) =>
      writeFileSync(
        join(ground.folder, 'service-messages.json'),
        typeof said === 'string' ? said : JSON.stringify(said),
      ),
    poll,
    titles: async (change?: object) => (await poll(change)).messages.map(({ title }) => title),
    ack: async (message: string, status = 'acknowledged') =>
      (await ground.ask('operator-message-ack', { ...asker, message, status })).status,
  };
}

test('messages come to whom they are for, the most urgent first, until they are confirmed, withdrawn or old', async (t) => {
  const complaints = t.mock.method(console, 'error', () => {});
  const { ack, pass, poll, titles, write } = open();
  const named = (sign: string, more: object = {}) => ({
    id: id(sign),
    texts: { de: { title: sign, body: 'Text' } },
    ...more,
  });
  const nothing = await poll();
  assert.deepEqual([nothing.enabled, nothing.pollSeconds, nothing.messages, nothing.rules], [true, 60, [], {}]);

  const all = [
    named('a', { ttl: 3600 }),
    named('b', { severity: 'critical', messageAction: { kind: 'link', href: '/ANLEITUNG.fr.html#update' } }),
    named('c', { targets: { mode: 'users', userIds: [id('f')] } }),
    named('d', { targets: { platforms: ['website'] } }),
    named('e', { targets: { minVersion: '0.44.10' } }),
  ];
  write({ messages: all });
  assert.deepEqual(await titles(), ['b', 'a']);
  assert.deepEqual(await titles({ platform: 'website', version: null }), ['b', 'a', 'd']);
  assert.deepEqual(await titles({ version: '0.45.0' }), ['b', 'a', 'e']);

  for (const faulty of [
    '{',
    { messages: [named('a'), named('a')] },
    { messages: [named('a', { severity: 'loud' })] },
  ]) {
    write(faulty);
    assert.deepEqual(await titles(), ['b', 'a']);
  }
  assert.equal(complaints.mock.callCount(), 3);
  assert.match(String(complaints.mock.calls.at(-1)?.arguments[0]), /messages\.0\.severity/);

  write({ messages: all.slice(0, 1) });
  const { messages, revoked } = await poll();
  assert.deepEqual([messages.length, revoked.length, revoked.includes(id('b'))], [1, 4, true]);
  assert.equal(await ack(id('a'), 'shown'), 200);
  assert.deepEqual(await titles(), ['a']);
  assert.deepEqual([await ack(id('a')), await ack(id('9')), await ack(id('a'), 'read')], [200, 404, 400]);
  assert.deepEqual(await titles(), []);
  assert.deepEqual(await titles({ client: id('2') }), ['a']);
  pass(3_600_000);
  assert.deepEqual(await titles({ client: id('2') }), []);
});

test('a reported error brings one message, as often as its rule allows', async () => {
  const { pass, poll, titles, write } = open();
  const rule = { template: 'broken', cooldownSeconds: 300, ttlSeconds: 600, platforms: ['pcapp'] };
  const rules = { 'update-failed': rule, 'server-slow': rule };
  write({ settings: { maxAutomaticPerHour: 2, rules, templates: { broken: { texts } } } });
  const report = (sign: string, code = 'update-failed', more = {}) => ({ events: [{ id: id(sign), code, ...more }] });
  assert.deepEqual(await titles({ ...report('f'), platform: 'website' }), []);
  const first = await poll(report('a'));
  assert.deepEqual(
    first.messages.map(({ id: _, ...message }) => message),
    [
      {
        kind: 'automatic',
        severity: 'info',
        action: { kind: 'none' },
        errorCode: 'update-failed',
        published: first.serverTime,
        expires: first.serverTime + 600,
        ...texts.en,
        language: 'en',
      },
    ],
  );
  assert.equal((await poll({ settingsRevision: first.settingsRevision })).rules, undefined);
  // The answer was lost, and it happened again too soon.
  assert.equal((await titles(report('a'))).length, 1);
  assert.equal((await titles(report('b'))).length, 1);
  assert.deepEqual(await titles({ resolved: ['update-failed'] }), []);
  pass(301_000);
  assert.equal((await titles(report('c', 'server-slow'))).length, 2);
  assert.equal((await titles(report('d'))).length, 2, 'no third one within the hour');
});
