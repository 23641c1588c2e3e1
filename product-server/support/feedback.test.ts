// Feedback on its way from a window to the server's table.
import assert from 'node:assert/strict';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { test } from 'node:test';
import { installFeedback } from '../../app/desktop/support/feedback.ts';
import type { FeedbackReport } from '../../app/shared/support/feedback.ts';
import { HttpError, type HttpRequest } from '../../platform/network/client.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { temporary } from '../../tests/temporary.ts';
import { Refused } from '../endpoint.ts';
import { readFields } from '../multipart.ts';
import { openFeedback } from './feedback.ts';

/** A picture of one red point. */
const PNG = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8DwHwAFBQIAX8jx0gAAAABJRU5ErkJggg==',
  'base64',
);
const facts = { schema: 1, os: 'linux', plugins: [{ browser: 'Brave', version: '0.38.16' }] } as const;
const report: FeedbackReport = {
  category: 'chat',
  text: 'Die Liste springt.\nJedes Mal.',
  email: '',
  receipt: true,
  requestId: 'a'.repeat(32),
  diagnostics: facts,
  diagnosticsConsent: true,
};

function open(serverUrl = 'https://chat.example/api.php') {
  const ground = openAlone(openFeedback);
  const outside = { ...ground.feedback.outside, isOn: () => true };
  const { answer } = openFeedback({ ...ground, feedback: { ...ground.feedback, outside } });
  const wire: HttpRequest[] = [];
  const line = { breaks: false };
  const picture = join(temporary(), 'picture.png');
  writeFileSync(picture, PNG);
  const {
    'feedback-readers': readers,
    'feedback-screenshot': screenshot,
    'send-feedback': send,
  } = installFeedback({
    config: { serverUrl },
    version: '1.2.3',
    designVersion: 'D1',
    platform: 'linux',
    osVersion: '',
    architecture: '',
    engine: () => '',
    windowOf: () => ({ chooseFile: async () => picture, toPng: async (bytes) => bytes }),
    async fetch(request) {
      wire.push(request);
      const { url, method = 'GET', headers = {}, body = '' } = request;
      const lower = Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]));
      const asked = { method, host: '', url: new URL(url), headers: lower, sender: 'here' };
      const said = await Promise.resolve(answer({ ...asked, body: Readable.from([Buffer.from(body)]) })).then(
        (reply) => ({ status: 200, said: reply.body }),
        (error) => {
          if (!(error instanceof Refused)) throw error;
          return { status: error.status, said: { ok: false, error: error.message } };
        },
      );
      if (line.breaks) throw new HttpError('unreachable');
      return { status: said.status, headers: {}, body: Buffer.from(JSON.stringify(said.said)) };
    },
  });
  return {
    ...ground,
    wire,
    line,
    rows: () => ground.database.prepare('SELECT * FROM feedback LEFT JOIN feedback_pictures USING (ticket)').all(),
    choose: async (from = 'main') => screenshot.run(undefined, from),
    clear: async () => screenshot.run({ clear: true }, 'main'),
    readers: async () => readers.run(undefined, 'main'),
    async send(change: object = {}, from = 'main') {
      const reply = await send.run({ ...report, ...change }, from);
      return reply.ok ? reply.ticket : reply.error;
    },
  };
}

test('feedback sends what the dialogue showed, and no more', async () => {
  const { choose, clear, readers, send, wire } = open();
  assert.deepEqual(await readers(), { ok: true, readOutside: true });
  const sent = async () => {
    const { headers, body, url } = wire.at(-1) as HttpRequest;
    assert.deepEqual([Object.keys(headers ?? {}), url], [['Content-Type'], 'https://chat.example/feedback.php']);
    const form = await readFields(Readable.from([body as Buffer]), headers?.['Content-Type'] ?? '');
    const file: Buffer[] = [];
    if ('file' in form) for await (const part of form.file) file.push(part);
    return { fields: form.fields, file: Buffer.concat(file) };
  };
  const fields = {
    category: 'chat',
    text: 'Die Liste springt.\r\nJedes Mal.',
    email: 'mira@post.example',
    version: '1.2.3',
    requestId: report.requestId,
    receipt: '1',
    diagnostics: JSON.stringify(facts),
    diagnosticsConsent: '1',
  };
  assert.equal(((await choose()) as { preview: string }).preview, `data:image/png;base64,${PNG.toString('base64')}`);
  await choose('inbox');
  await send({ email: ' mira@post.example ', secret: 'x', diagnostics: { ...facts, url: 'https://bank.example' } });
  assert.deepEqual(await sent(), { fields, file: PNG });
  await send({ email: 'mira@post.example' });
  assert.equal((await sent()).file.length, 0, 'the picture went with the first one');
  await choose();
  await clear();
  await send();
  assert.equal((await sent()).file.length, 0);
  await send({}, 'inbox');
  assert.deepEqual((await sent()).file, PNG, 'another window has its own');
});

test('over a line that breaks, feedback arrives once, with its picture and one number', async () => {
  const { choose, letters, line, pass, rows, send } = open();
  await choose();
  line.breaks = true;
  const unreachable = 'Feedback ist gerade nicht erreichbar. Bitte später erneut senden.';
  assert.equal(await send({ email: 'mira@post.example', text: 'Die Liste' }), unreachable);
  line.breaks = false;
  const ticket = await send({ email: 'mira@post.example' });
  assert.match(ticket ?? '', /^[0-9a-f]{24}$/);
  const [row, ...more] = rows();
  assert.deepEqual([more.length, row?.ticket, row?.text], [0, ticket, report.text]);
  assert.deepEqual(Buffer.from(row?.png as Uint8Array), PNG);

  const again = (sign: number, change: object = {}) =>
    send({ requestId: sign.toString(16).padStart(32, '0'), email: 'Mira@post.example', ...change });
  await again(1, { diagnosticsConsent: false });
  assert.equal(rows().find(({ request }) => String(request).endsWith('1'))?.diagnostics, null);
  assert.equal(letters.length, 1, 'one mail an hour');
  assert.ok(letters[0]?.text.includes(String(ticket)) && !letters[0].text.includes('springt'));
  for (let count = 2; count < 20; count++) await again(count);
  assert.equal(await again(20), 'Danke für so viele Hinweise! Bitte sende den nächsten in einer Stunde.');
  assert.equal(await send(), ticket, 'what has arrived has its number');
  pass(3_600_000);
  assert.match((await again(20)) ?? '', /^[0-9a-f]{24}$/);
});

test('what can’t be sent says why, and nothing leaves', async () => {
  const wrong = 'Bitte Bereich, Kommentar und gegebenenfalls E-Mail-Adresse prüfen.';
  const { send, wire } = open();
  for (const change of [
    { text: 'x'.repeat(5001) },
    { text: '  ' },
    { email: 'mira@post' },
    { email: `${'m'.repeat(250)}@p.de` },
    { category: 'all' },
  ]) {
    assert.equal(await send(change), wrong, JSON.stringify(change).slice(0, 60));
  }
  for (const address of ['http://chat.example/api.php', 'https://chat.example/api.php?a']) {
    assert.equal(await open(address).send(), 'Feedback benötigt eine HTTPS-Verbindung.');
  }
  assert.equal(wire.length, 0);
  assert.match((await send({ text: `${'x'.repeat(4999)}\n` })) ?? '', /^[0-9a-f]{24}$/);
});
