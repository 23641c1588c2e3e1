import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type FeedbackParts, installFeedback } from './feedback.ts';

test('whoever reads feedback is known only from a server that can answer', async () => {
  const answers = [
    { status: 200, said: '{"ok":true,"readOutside":true}', known: true },
    { status: 200, said: '{"ok":true,"readOutside":false}', known: false },
    // An older server knows of no such readers.
    { status: 404, said: 'Not found', known: false },
    { status: 502, said: 'Bad gateway', known: undefined },
  ];
  for (const { status, said, known } of answers) {
    const handlers = installFeedback({
      config: { serverUrl: 'https://tivora.example/api.php' },
      fetch: async () => ({ status, body: Buffer.from(said) }),
    } as unknown as FeedbackParts);
    const reply = await handlers['feedback-readers'].run(undefined, 'main');
    assert.equal(reply.ok ? reply.readOutside : undefined, known, said);
  }
});
