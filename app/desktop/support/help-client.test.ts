import assert from 'node:assert/strict';
import { test } from 'node:test';
import { HttpError, type HttpReply, type HttpRequest } from '../../../platform/network/client.ts';
import { createHelpClient, helpEndpoint } from './help-client.ts';

const SERVER = 'https://www.ostrilo.example/api.php';
const TOKEN = 'a'.repeat(64);
const CSRF = 'b'.repeat(64);
const COOKIE = `tivora_help=${'c'.repeat(48)}`;

test('questions go to the official servers alone, beside the chat’s own address', () => {
  const usual = 'Produkthilfe benötigt den eingerichteten Tivora-Server.';
  const cases: readonly [server: string, expected: string][] = [
    [SERVER, 'https://www.ostrilo.example/auth.php'],
    ['https://tivora.example/app/preview/neu.1/layers.php', 'https://tivora.example/app/preview/neu.1/auth.php'],
    ['https://ostrilo.example:8443/api.php', usual],
    ['http://www.ostrilo.example/api.php', usual],
    ['https://www.ostrilo.example.boese.example/api.php', usual],
    ['https://ich@tivora.example/api.php', usual],
    ['https://tivora.example/api.php?x', usual],
    ['https://tivora.example/app/preview/ab/api.php', 'Nicht erlaubter Hilfe-Endpunkt.'],
    ['https://tivora.example/admin.php', 'Nicht erlaubter Hilfe-Endpunkt.'],
  ];
  for (const [server, expected] of cases) {
    let said: string;
    try {
      said = helpEndpoint(server);
    } catch (error) {
      said = (error as Error).message;
    }
    assert.equal(said, expected, server);
  }
});

function clientWith(...replies: readonly (Partial<Omit<HttpReply, 'body'>> & { readonly body?: unknown })[]) {
  const sent: HttpRequest[] = [];
  const ask = createHelpClient(async (request) => {
    const { status = 200, headers = {}, body } = replies[sent.length] ?? {};
    sent.push(request);
    if (body instanceof Error) throw body;
    return {
      status,
      headers,
      body: body instanceof Uint8Array ? body : Buffer.from(JSON.stringify(body ?? { ok: true })),
    };
  });
  const signedIn = { serverUrl: SERVER, session: { server: SERVER, token: TOKEN } };
  return { sent, ask: (input: unknown, as = signedIn) => ask(input, as) };
}
const question = { action: 'ask', language: 'es', question: '¿Cómo?', history: [] };

test('the first question fetches what it needs, and nothing goes out but its own fields', async () => {
  const { ask, sent } = clientWith(
    {
      status: 503,
      headers: { 'set-cookie': `x=1; Path=/,${COOKIE}; Path=/; Secure` },
      body: { ok: false, csrf: CSRF, error: 'Gleich.' },
    },
    { body: { ok: true, answer: 'Así' } },
  );
  assert.deepEqual(await ask(question), { ok: false, error: 'Gleich.' });
  const answer = await ask({ ...question, surface: 'website', token: 'x', audioWavBase64: 'x' });
  assert.deepEqual(answer, { ok: true, answer: 'Así', documentationBase: 'https://www.ostrilo.example/' });
  assert.deepEqual(
    sent.map(({ body }) => JSON.parse(String(body))),
    [
      { action: 'help-assistant-status', surface: 'pcapp' },
      { ...question, action: 'help-assistant-ask', surface: 'pcapp' },
    ],
  );
  const { Authorization, Cookie, 'X-Tivora-Help-CSRF': csrf } = sent[1]?.headers ?? {};
  assert.deepEqual(
    [sent[0]?.headers?.Authorization, Authorization, Cookie, csrf],
    [undefined, `Bearer ${TOKEN}`, COOKIE, CSRF],
  );
});

test('a reply that isn’t sound is none', async () => {
  const unsound = 'Ungültige Antwort der Produkthilfe.';
  const cases: readonly [body: unknown, error: string][] = [
    [new Uint8Array(), 'Leere Antwort der Produkthilfe.'],
    [new HttpError('too-big'), 'Antwort zu groß.'],
    [new HttpError('timeout'), 'Produkthilfe derzeit nicht erreichbar.'],
    [new Uint8Array([0x22, 0xff, 0x22]), unsound],
    [Buffer.from('<html>'), unsound],
    [{ ok: true, answer: `Dein Schlüssel: ${TOKEN}` }, unsound],
    // The token is written with an escape.
    [Buffer.from(JSON.stringify({ ok: true, answer: TOKEN }).replace('aaaa', '\\u0061aaa')), unsound],
    [{ ok: true, csrf: 'kurz' }, 'Ungültige Bestätigung der Produkthilfe.'],
    [{ ok: false }, 'Produkthilfe derzeit nicht erreichbar.'],
  ];
  for (const [body, error] of cases) {
    const { ask } = clientWith({ body: { ok: true, csrf: CSRF } }, { body });
    assert.deepEqual(await ask(question), { ok: false, error });
  }
  const { ask, sent } = clientWith();
  const long = { action: 'transcribe', language: 'de', audioWavBase64: 'A'.repeat(1_300_000) };
  for (const input of [null, { action: 'erase' }, { ...question, question: 'x'.repeat(11_000) }, long]) {
    assert.deepEqual(await ask(input), { ok: false, error: 'Ungültige Hilfefrage.' });
  }
  assert.equal(sent.length, 0);
});
