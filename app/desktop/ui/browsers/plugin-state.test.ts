import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ConnectedPlugin } from '../../../shared/app-state.ts';
import { outdated, pluginStatus, pluginTitle } from './plugin-state.ts';

const plugin = (version: string, platform: 'chromium' | 'firefox' = 'chromium'): ConnectedPlugin => ({
  id: version,
  updateControl: true,
  version,
  platform,
  name: 'Brave',
});

test('label and tooltip name the same version, and tell how it stands', () => {
  const pluginVersionCatalog = {
    versions: { chromium: '0.38.16', firefox: null },
    checkedAt: 0,
    source: 'bundled-confirmed-store-catalog',
  } as const;
  for (const [plugins, status, waiting] of [
    [[], 'Verbinden', 0],
    [[plugin('0.38.16')], 'CHR.0.26.38.16 · Aktuell', 0],
    [[plugin('0.38.9')], 'CHR.0.26.38.9 · Aktualisieren', 1],
    [[plugin('0.38.17')], 'CHR.0.26.38.17 · Beta · Store aktuell', 0],
    [[plugin('')], 'Unbekannte Version · Version prüfen', 1],
    [[plugin('0.38.16'), plugin('0.38.5', 'firefox')], 'CHR.0.26.38.16 / FOX.0.26.38.5 · Testversion', 0],
    [[plugin('0.38.16'), plugin('0.38.16')], 'CHR.0.26.38.16 · Aktuell', 0],
  ] as const) {
    const state = { plugins, pluginConnected: plugins.length > 0, pluginVersionCatalog };
    assert.equal(pluginStatus(state), status);
    assert.equal(outdated(state).length, waiting);
    for (const { version } of plugins) {
      assert.match(pluginTitle(state), version ? new RegExp(`\\.0\\.26\\.${version.slice(2)}`) : /Unbekannte Version/);
    }
  }
});
