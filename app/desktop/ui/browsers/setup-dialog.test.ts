import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { keepMessages } from '../../../../tests/at-rest.ts';
import { type AlonePage, openPage, someState } from '../../../../tests/page.ts';
import { accessible, picture } from '../../../../tests/pictures.ts';
import { until } from '../../../../tests/waiting.ts';
import type { TivoraAppI18n } from '../../../page/texts.ts';
import type { AppState, ConnectedPlugin } from '../../../shared/app-state.ts';
import type { BrowserChoice } from '../../../shared/browsers/browser-setup.ts';

const inStore = { installed: true, storeUrl: 'https://store.example/', storeVersion: '0.38.13', storeWebApp: true };
const choices: readonly BrowserChoice[] = [
  { ...inStore, id: 'chrome', name: 'Google Chrome' },
  { ...inStore, id: 'edge', name: 'Microsoft Edge', installed: false },
  { id: 'firefox', name: 'Mozilla Firefox', installed: true, storeUrl: null, storeVersion: null, storeWebApp: false },
];
const pending: Partial<AppState> = { browserSetupPending: true };
const plugin = (id: string, version: string): ConnectedPlugin => ({
  id,
  version,
  name: id,
  platform: 'chromium',
  updateControl: true,
});

let alone: AlonePage;
before(async () => {
  alone = await openPage();
  alone.answers['browser-setup'] = () => ({ selected: ['chrome', 'firefox'], choices, pending: true });
  alone.answers['start-browser-setup'] = (ids: readonly string[]) => ({
    selected: ids,
    results: ids.map((id) =>
      id === 'chrome'
        ? {
            id,
            name: 'Google Chrome',
            ok: true,
            message: 'Store-Seite in {name} geöffnet. Installation bitte dort bestätigen.',
          }
        : { id, name: id, ok: false, error: 'Der Browser konnte nicht geöffnet werden.' },
    ),
  });
});
after(() => alone.close());

const started = () => alone.asked.filter(([name]) => name === 'start-browser-setup').map(([, ids]) => ids);

test('an installer’s choice opens the stores once; all else waits for a click', async () => {
  const { page } = alone;
  await alone.push(someState(pending));
  const status = page.locator('#browser-setup-status');
  await page.getByText('Store-Seite in Google Chrome geöffnet.').waitFor();
  assert.equal(
    await status.innerText(),
    'Store-Seite in Google Chrome geöffnet. Installation bitte dort bestätigen.\nDer Browser konnte nicht geöffnet werden.',
  );
  await accessible(page, '#browser-setup-dialog');
  for (const language of ['en', 'es', 'fr', 'de']) {
    await page.evaluate(
      (chosen) => (globalThis as unknown as { TivoraAppI18n: typeof TivoraAppI18n }).TivoraAppI18n.setLocale(chosen),
      language,
    );
    await page.keyboard.press('Escape');
    await alone.push(someState(pending));
    await page.click('#pair');
    await page.click('#browser-setup');
    await page.locator('#browser-setup-list').waitFor();
    await picture(page, `browser-setup-${language}`);
  }
  assert.deepEqual(started(), [['chrome', 'firefox']]);

  await page.locator('#browser-setup-list input').first().uncheck();
  await page.locator('#browser-setup-list input').last().uncheck();
  await page.click('#start-browser-setup');
  await page.getByText('Keine Browser ausgewählt.').waitFor();
  await page.click('#setup-pairing');
  await page.locator('#pairing-code').waitFor();
  assert.equal(await page.locator('dialog[open]').count(), 1);
  await page.keyboard.press('Escape');
});

test('each press of the plug-in button takes the next outdated browser', async () => {
  const { page, asked } = alone;
  const button = page.locator('#workspace-install-plugin');
  const pluginVersionCatalog = {
    versions: { chromium: '0.38.16', firefox: null },
    checkedAt: 0,
    source: 'bundled-confirmed-store-catalog',
  } as const;
  const plugins = [plugin('Chrome', '0.38.9'), plugin('Edge', '0.38.16'), plugin('Brave', '')];
  await alone.push(someState({ plugins, pluginConnected: true, pluginVersionCatalog }));
  asked.length = 0;
  const undo = await keepMessages(page);
  for (const name of ['Chrome', 'Brave', 'Chrome']) {
    await button.click();
    await page.getByText(`${name}: Plugin-Aktualisierung geöffnet.`).waitFor();
  }
  await undo();
  const updated = asked.filter(([name]) => name === 'update-extension').map(([, id]) => id);
  assert.deepEqual(updated, ['Chrome', 'Brave', 'Chrome']);
  await alone.push(someState({ plugins: [], pluginConnected: false, pluginVersionCatalog }));
  assert.equal(await button.getAttribute('aria-label'), 'Plugin: Verbinden');
  await button.click();
  await until(() => asked.some(([, value]) => value === 'https://tivora.example/downloads.html#browser-plugin'));
});
