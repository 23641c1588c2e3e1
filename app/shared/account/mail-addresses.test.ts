import assert from 'node:assert/strict';
import { test } from 'node:test';
import { isMailAddress, mailAddressesIn, splitAddresses } from './mail-addresses.ts';

test('addresses are found in what people type, and in what address books write', () => {
  assert.deepEqual(splitAddresses('Jo@Post.example; jo@post.example,\n ada@x.example'), [
    'jo@post.example',
    'ada@x.example',
  ]);
  const long = `${'a'.repeat(244)}@b.example`;
  for (const [text, valid] of [
    ['jo@post.example', true],
    ['jo@post', false],
    ['<jo@post.example', false],
    ['jo\u001b[2J@post.example', false],
    [long, true],
    [`a${long}`, false],
  ] as const) {
    assert.equal(isMailAddress(text), valid, text);
  }
  const card =
    'BEGIN:VCARD\nEMAIL;TYPE=home:jo.b+x@post.example\nNOTE:@you a@b a@c.example.\n<Ada@X.example>,z@y.de@w.de';
  assert.deepEqual(mailAddressesIn(card), ['jo.b+x@post.example', 'a@c.example', 'Ada@X.example', 'z@y.de']);
});

test('a contact file of five megabytes is read within a second, whatever stands in it', () => {
  const size = 5 * 1024 * 1024;
  for (const text of ['x', 'x@', 'x@y.', `a@${'.'}`].map((piece) => piece.repeat(size / piece.length))) {
    // Only the processor's own time counts: on a busy machine, others keep it from this test.
    const start = process.cpuUsage();
    mailAddressesIn(`${text} jo@post.example`);
    assert.ok(process.cpuUsage(start).user < 1_000_000, text.slice(0, 8));
  }
  assert.deepEqual(mailAddressesIn(`a@${'b'.repeat(size)}`), []);
});
