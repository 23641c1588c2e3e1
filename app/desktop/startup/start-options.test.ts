import assert from 'node:assert/strict';
import { test } from 'node:test';
import { startOptions } from './start-options.ts';

test('a link brings no options of its own', () => {
  const hostile = ['--hidden', '--', 'tivora://a', '--remote-debugging-port=1', '--quit-for-update', 'tivora://b'];
  const { args, links, hidden, debuggingPort } = startOptions(hostile, { DISPLAY: ':0' });
  assert.deepEqual(args, ['--hidden', 'tivora://a', 'tivora://b']);
  assert.deepEqual([links, hidden, debuggingPort], [['tivora://a', 'tivora://b'], true, undefined]);
});
