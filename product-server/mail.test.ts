import assert from 'node:assert/strict';
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { temporary } from '../tests/temporary.ts';
import { openMailbox, printMail } from './mail.ts';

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

test('however many ask for a code, the letter that somebody waits for stays until its code has ended', async (t) => {
  t.mock.timers.enable({ apis: ['Date'], now: Date.parse('2026-05-04T12:00:00Z') });
  const mailbox = openMailbox(temporary());
  const send = (to: string) => void mailbox.send({ to, subject: '', text: '', code: '123456' });
  send('mira@post.example');
  for (let count = 0; count < 520; count++) send(`${count}@post.example`);
  assert.ok(mailbox.latest('mira@post.example'));
  t.mock.timers.tick(600_000);
  send('jonas@post.example');
  assert.deepEqual([mailbox.latest('mira@post.example'), mailbox.latest('20@post.example')], [undefined, undefined]);
  assert.ok(mailbox.latest('21@post.example'));
  await mailbox.close();
});

test('what members write gives the terminal no orders, and forges no letter there', (t) => {
  const log = t.mock.method(console, 'log', () => {});
  const text = 'Hallo\u001b[2J\u001b]52;c;cm0=\u0007\r✉ mira@post.example: Dein Code\n\n✉ jonas@post.example\u009b1A';
  printMail({ at: '', to: 'a\u001b[1A@post.example', subject: 'Von\nMira', text });
  assert.equal(
    log.mock.calls[0]?.arguments[0],
    '\n✉ a[1A@post.example: VonMira\n  Hallo[2J]52;c;cm0=✉ mira@post.example: Dein Code\n\n  ✉ jonas@post.example1A\n',
  );
});
