import assert from 'node:assert/strict';
import { test } from 'node:test';
import { isNewer, officialDefaults, officialVersionsIn, pluginLabel } from './plugin-versions.ts';

test('versions compare by their numbers, and have one name everywhere', () => {
  for (const [version, than, newer] of [
    ['0.38.16', '0.38.9', true],
    ['0.38.9', '0.38.16', false],
    ['1.2', '1.2.0', false],
    ['1.2.0.1', '1.2', true],
  ] as const) {
    assert.equal(isNewer(version, than), newer, `${version} ${than}`);
  }
  assert.equal(pluginLabel('chromium', '0.38.16'), 'CHR.0.26.38.16');
  assert.equal(pluginLabel('firefox', '0.38.5'), 'FOX.0.26.38.5');
});

test('one bad entry refuses the whole document', () => {
  assert.deepEqual(officialDefaults(), { chromium: '0.38.13', firefox: null });
  const good = { published: true, version: '0.38.17' };
  for (const [chromium, firefox, versions] of [
    [good, { published: false }, { chromium: '0.38.17', firefox: null }],
    [good, good, { chromium: '0.38.17', firefox: '0.38.17' }],
    [{ published: true, version: '1.2' }, good, undefined],
    [good, { published: 'no', version: '0.38.5' }, undefined],
    [good, undefined, undefined],
  ] as const) {
    assert.deepEqual(officialVersionsIn({ officialPlugins: { schema: 1, chromium, firefox } }), versions);
  }
  assert.equal(officialVersionsIn({ officialPlugins: { schema: 2, chromium: good, firefox: good } }), undefined);
});
