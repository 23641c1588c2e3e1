// Windows ask for some lists again and again, and mostly nothing has changed. So the last answers are kept, and each
// question tells which one the app has: while that holds, it doesn't come again.
import { hash } from 'node:crypto';
import type { Fetch, HttpReply } from '../../../platform/network/client.ts';
import { KNOWN_ANSWER, STILL_HOLDS } from '../../shared/known-answer.ts';

/** In bytes: a shorter answer costs less than to speak of it. */
const LONG = 1000;
const MOST = 50;

export function keepAnswers(fetch: Fetch): Fetch {
  const answers = new Map<string, HttpReply>();
  return async (request) => {
    const question = JSON.stringify([request.url, request.headers, request.body]);
    const known = answers.get(question);
    const about = known && { [KNOWN_ANSWER]: hash('sha256', known.body) };
    const reply = await fetch({ ...request, headers: { ...request.headers, ...about } });
    const answer = known && reply.status === STILL_HOLDS ? known : reply;
    // The map stays in the order in which they were asked for.
    answers.delete(question);
    if (answer.status === 200 && answer.body.length > LONG) answers.set(question, answer);
    if (answers.size > MOST) answers.delete(answers.keys().next().value ?? '');
    return answer;
  };
}
