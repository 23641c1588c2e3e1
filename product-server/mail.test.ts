import assert from 'node:assert/strict';
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { temporary } from '../tests/temporary.ts';
import { openMailbox } from './mail.ts';

test('the newest 500 mails stand in the file, and outlive the server', async (t) => {
  const folder = temporary();
  const before = openMailbox(folder);
  for (let count = 0; count < 501; count++) {
    void before.send({ to: 'mira@post.example', subject: `${count}`, text: '' });
  }
  await before.close();
  const after = openMailbox(folder);
  assert.ok(await after.send({ to: 'jonas@post.example', subject: 'last', text: '', code: '123456' }));
  const lines = readFileSync(join(folder, 'mail.jsonl'), 'utf8').trim().split('\n');
  assert.deepEqual([lines.length, JSON.parse(lines[0] ?? '').subject], [500, '2']);
  const { at, ...mail } = JSON.parse(lines.at(-1) ?? '');
  assert.deepEqual(mail, { to: 'jonas@post.example', subject: 'last', text: '', code: '123456' });
  assert.equal(new Date(at).toISOString(), at);

  rmSync(folder, { recursive: true });
  t.mock.method(console, 'error', () => {});
  assert.equal(await after.send({ to: 'mira@post.example', subject: '', text: '' }), false);
});
