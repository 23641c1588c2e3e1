import assert from 'node:assert/strict';
import { test } from 'node:test';
import { NO_ANSWER, UserError } from '../shared/user-error.ts';
import { connectedAgain, tryAgain, untilAnswered } from './try-again.ts';

const unanswered = UserError.of('Nobody answers', { status: NO_ANSWER });
const refused = UserError.of('No', { status: 403 });

function begin() {
  const ended = new AbortController();
  let pause: { readonly length: number; readonly over: () => void } | undefined;
  let runs = 0;
  const retry = tryAgain(
    () => runs++,
    ended.signal,
    (length, over) => {
      pause = { length, over };
      return () => (pause = undefined);
    },
  );
  return {
    retry,
    end: () => ended.abort(),
    runs: () => runs,
    pause: () => pause?.length,
    wait: () => pause?.over(),
  };
}

test('what got no answer runs again after a pause that grows, until there is an answer', () => {
  const { retry, runs, pause, wait } = begin();
  const pauses = [1, 2, 3, 4, 5, 6].map(() => {
    assert.equal(retry.after(unanswered), true);
    const length = pause();
    wait();
    return length;
  });
  assert.deepEqual(pauses, [2000, 4000, 8000, 16_000, 30_000, 30_000]);
  assert.deepEqual([runs(), pause()], [6, undefined]);

  // Somebody pressed the button meanwhile: one attempt at a time.
  retry.after(unanswered);
  retry.after(unanswered);
  retry.stop();
  assert.equal(pause(), undefined);
  retry.after(unanswered);
  assert.equal(pause(), 2000);
  assert.equal(retry.after(refused), false);
  assert.deepEqual([runs(), pause()], [6, undefined]);
  assert.equal(retry.after(new Error('A bug')), false);
});

test('the connection’s return ends the pause, and nothing runs once its view has closed', () => {
  const { retry, runs, pause, end } = begin();
  for (let time = 0; time < 4; time++) retry.after(unanswered);
  connectedAgain();
  connectedAgain();
  assert.deepEqual([runs(), pause()], [1, undefined]);

  retry.after(unanswered);
  assert.equal(pause(), 2000);
  end();
  connectedAgain();
  assert.deepEqual([retry.after(unanswered), runs(), pause()], [false, 1, undefined]);
});

test('what is sent until it is answered ends with the answer, with a refusal, or with its view', async () => {
  for (const [last, wanted] of [
    ['stored', 'stored'],
    [refused, 'No'],
    [undefined, 'Nobody answers'],
  ] as const) {
    const ended = new AbortController();
    const attempts: boolean[] = [];
    const send = async (again: boolean) => {
      attempts.push(again);
      if (attempts.length < 3) throw unanswered;
      if (last === refused) throw refused;
      return last;
    };
    const given = untilAnswered(send, ended.signal, () =>
      setImmediate(last || attempts.length < 2 ? connectedAgain : () => ended.abort()),
    );
    assert.equal(await given.catch(({ message }) => message), wanted);
    assert.deepEqual(attempts, last ? [false, true, true] : [false, true]);
  }
});

test('nobody is kept for an answer that is late; one that comes before they leave still counts', async () => {
  for (const leaves of [true, false]) {
    const ended = new AbortController();
    const late = Promise.withResolvers<void>();
    const answer = Promise.withResolvers<string>();
    const given = untilAnswered(() => answer.promise, ended.signal, late.resolve, 1);
    await late.promise;
    if (leaves) ended.abort();
    else answer.resolve('stored');
    assert.match(await given.catch(({ message }) => message), leaves ? /^Noch keine Antwort/ : /^stored$/);
  }
});
