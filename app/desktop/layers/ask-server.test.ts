import assert from 'node:assert/strict';
import { test } from 'node:test';
import { HttpError, type HttpReply } from '../../../platform/network/client.ts';
import { isUnanswered } from '../../shared/user-error.ts';
import { readReply, TALKS_AWAY, toldOfTalks, UNREACHABLE } from './ask-server.ts';

test('only what got no answer is marked as such, also in the words of somebody’s conversations', async () => {
  const reply = (status: number, body: string): Promise<HttpReply> =>
    Promise.resolve({ status, headers: {}, body: Buffer.from(body) });
  const busy = '{"ok":false,"error":"Der Server ist ausgelastet."}';
  for (const [exchange, text, unanswered] of [
    [Promise.reject(new HttpError('unreachable')), UNREACHABLE, true],
    [Promise.reject(new HttpError('timeout')), UNREACHABLE, true],
    [reply(302, '{"ok":true}'), UNREACHABLE, true],
    [reply(502, '<h1>Bad gateway</h1>'), UNREACHABLE, true],
    [reply(503, busy), 'Der Server ist ausgelastet.', true],
    [reply(404, '<h1>Not found</h1>'), UNREACHABLE, false],
    [reply(500, '{"ok":false}'), 'Der Vorgang konnte nicht abgeschlossen werden.', false],
    [reply(403, '{"ok":false,"error":"Nein."}'), 'Nein.', false],
  ] as const) {
    const error: Error = await readReply(exchange).then(
      () => assert.fail(),
      (failure) => failure,
    );
    assert.deepEqual([error.message, isUnanswered(error)], [text, unanswered]);
    const told = toldOfTalks(error) as Error;
    assert.deepEqual([told.message, isUnanswered(told)], [text === UNREACHABLE ? TALKS_AWAY : text, unanswered]);
  }
});
