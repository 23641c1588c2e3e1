import assert from 'node:assert/strict';
import { test } from 'node:test';
import { mergedRows } from './own-changes.ts';

test('rows are found again on another device’s list, and only what was changed here is changed there', () => {
  const row = (url: string, note = '', audience = 'private') => ({ url, note, audience });
  const free = row('');
  const [a, b] = [row('a', '', 'public'), row('b')];
  const merge = (here: (typeof a)[], now: (typeof a)[], ...sent: (typeof a)[][]) =>
    mergedRows(here, [[a, b, free], ...sent], now, (one, other) => one.url === other.url).filter(({ url }) => url);
  const noted = { ...a, note: 'Neu' };
  for (const [name, merged, expected] of [
    ['closed there, noted here', merge([noted, b, free], [{ ...a, audience: 'private' }, b]), [row('a', 'Neu'), b]],
    ['removed there, untouched here', merge([a, b, free], [b]), [b]],
    ['removed there, noted here', merge([noted, b, free], [b]), [noted, b]],
    ['new there and here', merge([a, b, row('c')], [a, b, row('d')]), [a, b, row('c'), row('d')]],
    ['removed here', merge([{ ...a, url: '' }, b, free], [a, b]), [b]],
    ['taken back after a lost answer', merge([a, b, free], [noted, b], [noted, b, free]), [a, b]],
    [
      'new here, and removed again after a lost answer',
      merge([a, b, free], [a, b, row('c')], [a, b, row('c')]),
      [a, b],
    ],
  ] as const) {
    assert.deepEqual(merged, expected, name);
  }
});
