import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import { STATE, workspace } from '../../../../../../tests/working-state.ts';
import { openReviewClient } from './client.ts';

type Sent = readonly [method: string, word: string | undefined];

function open(t: TestContext, answer: (method: string) => Response | Promise<Response>) {
  const sent: Sent[] = [];
  t.mock.method(globalThis, 'fetch', async (_: string, { method = 'GET', headers, signal }: RequestInit) => {
    sent.push([method, (headers as Record<string, string> | undefined)?.['X-Tivora-Review']]);
    return Promise.race([
      answer(method),
      new Promise<never>((_done, fail) => signal?.addEventListener('abort', () => fail(signal.reason))),
    ]);
  });
  const ended = new AbortController();
  return { ...openReviewClient(ended.signal), ended, sent };
}
const reply = (body: object, status = 200) => Response.json({ ok: true, ...body }, { status });

test('somebody who reads at the same time shares one answer, and nobody what was read before an action', async (t) => {
  let word = 0;
  const { query, sent } = open(t, (method) =>
    reply(method === 'GET' ? { csrf: `word ${++word}`, workspace: workspace() } : {}),
  );
  const [one, other] = await Promise.all([query(), query()]);
  assert.equal(one, other);
  const before = query();
  const action = query({ action: 'release-publish', ...STATE });
  assert.notEqual(await before, await query());
  await action;
  await query({ action: 'component-recover' });
  const first = open(t, (method) => reply(method === 'GET' ? { csrf: 'word', workspace: workspace() } : {}));
  await first.query({ action: 'feedback-reject', id: 'ticket' });
  assert.deepEqual(first.sent.at(-1), ['POST', 'word']);
  assert.deepEqual(sent, [
    ['GET', undefined],
    ['GET', undefined],
    ['POST', 'word 1'],
    ['GET', undefined],
    ['POST', 'word 3'],
  ]);
});

test('whatever goes wrong on the way is told in words, and what was read stays', async (t) => {
  const invalid = 'Der Server hat keine gültige Statusantwort geliefert. Letzte bestätigte Werte bleiben erhalten.';
  for (const [name, answer, expected] of [
    ['no JSON', new Response('<html>'), [invalid, 200]],
    ['refused', reply({ ok: false, error: 'Nein.' }, 409), ['Nein.', 409]],
    ['refused without a word', reply({ ok: false }, 500), ['Die Anfrage konnte nicht abgeschlossen werden.', 500]],
    ['half a state', reply({ workspace: { release: {} } }), [/^Der Server hat keinen vollständigen/, undefined]],
  ] as const) {
    const { query } = open(t, () => answer);
    const { message, status } = await query().then(
      () => assert.fail(name),
      (error) => error,
    );
    assert.match(message, expected[0] instanceof RegExp ? expected[0] : new RegExp(`^${expected[0]}$`), name);
    assert.equal(status, expected[1], name);
  }

  const away = open(t, () => Promise.reject(new TypeError('Failed to fetch')));
  await assert.rejects(away.query(), { message: 'Keine Verbindung zum Server.' });

  const silent = open(t, () => new Promise(() => {}));
  const reading = silent.query();
  const acting = silent.requestJSON('/', { method: 'POST' }, 20);
  silent.ended.abort();
  await assert.rejects(reading, { code: 'ETIMEDOUT', message: /^Die Statusabfrage/ });
  await assert.rejects(acting, { code: 'ETIMEDOUT', message: /^Die Antwort ist ausgeblieben/ });
});
