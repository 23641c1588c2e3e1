import assert from 'node:assert/strict';
import { test } from 'node:test';
import { asMailed } from './schemas.ts';

test('a domain is sent as mail servers know it, and made-up addresses hold nobody up', () => {
  const before = process.cpuUsage();
  const long = 'ü'.repeat(60_000);
  for (const [typed, mailed] of [
    ['mira@köln.example', 'mira@xn--kln-sna.example'],
    ['mürä@post.example', 'mürä@post.example'],
    ['köln.example', 'köln.example'],
    [`@${long}@`, `@${long}@`],
  ] as const) {
    assert.equal(asMailed(typed), mailed);
  }
  // Work that grows with the square of the length would take some seconds.
  assert.ok(process.cpuUsage(before).user < 1_000_000);
});
