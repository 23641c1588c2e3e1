// The repair in the main window's page: its dialogue, the ways to it, and what the settings say.
import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { type AlonePage, openPage, someState } from '../../../../tests/page.ts';
import { accessible, picture } from '../../../../tests/pictures.ts';
import { until } from '../../../../tests/waiting.ts';
import type { AppState } from '../../../shared/app-state.ts';
import type { RepairReport } from '../../../shared/updates/repair-report.ts';

let alone: AlonePage;
before(async () => {
  alone = await openPage();
});
after(() => alone.close());

const state = (appRepair: 0 | 1, recoveryZipAuto = false): AppState => {
  const { capabilities, config } = someState();
  return someState({
    capabilities: { ...capabilities, appRepair, nativeWindows: true },
    config: { ...config, recoveryZipAuto },
  });
};
const repair: RepairReport = {
  schema: 1,
  at: 0,
  version: '0.44.2',
  build: 4402,
  helper: 'verified',
  partialDownloads: 1,
  inventoryComplete: true,
  lastReceipt: {
    phase: 'installation-complete',
    stage: 'done',
    // It is the evening of that day wherever this test runs. Windows writes more digits than other systems.
    at: new Date(2026, 7, 12, 18, 20, 5).toISOString().replace('Z', '0000Z'),
    worker: 'native-v1',
  },
  failure: null,
  update: { status: 'idle', phase: '' },
  profileDataTouched: false,
  kernelRollback: false,
};

test('the repair says first what is the matter, and one thing happens at a time', async () => {
  const { page, answers, asked } = alone;
  await alone.push(state(1));
  answers['inspect-app'] = () => ({ ok: true, repair });
  await page.click('#repair');
  const dialog = page.locator('.dialog.repair');
  const words = async () => (await dialog.innerText()).replace(/\s+/g, ' ');
  await until(async () => /Prüfung abgeschlossen/.test(await words()));
  assert.match(
    await words(),
    /0\.44\.2 · Build 4402 .*Vorhanden und geprüft .*Installation abgeschlossen · 12\.08\.2026/,
  );
  await accessible(page, '.dialog.repair');
  for (const theme of ['dark', 'light']) {
    await page.evaluate((chosen) => {
      document.documentElement.dataset.theme = chosen;
    }, theme);
    await picture(page, `repair-${theme}`, ['narrow', 'wide']);
  }

  const { promise: loaded, resolve: load } = Promise.withResolvers<unknown>();
  answers['prepare-repair'] = () => loaded;
  await dialog.getByText('Updatebereich reparieren').dblclick();
  assert.equal(await dialog.locator('footer button:enabled').count(), 0);
  // An operator's message lies over the dialogue, and asks for it.
  const inFront = await page.evaluate(async () => {
    const message = document.createElement('dialog');
    message.innerHTML = '<button>';
    document.body.append(message);
    message.showModal();
    await (globalThis as unknown as { TivoraRepair: { open(): Promise<void> } }).TivoraRepair.open();
    const { x, y } = document.querySelector('.dialog.repair h2')?.getBoundingClientRect() ?? { x: 0, y: 0 };
    const isSeen = document.elementFromPoint(x + 5, y + 5)?.closest('.dialog.repair') != null;
    message.remove();
    return isSeen;
  });
  assert.ok(inFront);
  assert.deepEqual(
    asked.map(([name]) => name).filter((name) => /repair|inspect/.test(name)),
    ['inspect-app', 'prepare-repair'],
  );
  load({ ok: false, error: 'Bitte die laufende Updatevorbereitung abwarten.' });
  await dialog.locator('.status.err').waitFor();
  assert.match(await words(), /Updatevorbereitung abwarten\. .*Build 4402/);
});

test('the box for the archive keeps its choice until it is answered', async () => {
  const { page, answers } = alone;
  const box = page.locator('.dialog.repair input[type=checkbox]');
  const { promise: saved, resolve: save } = Promise.withResolvers<unknown>();
  answers['archive-automatic'] = () => saved;
  await box.click();
  await alone.push(state(1));
  assert.deepEqual([await box.isChecked(), await box.isEnabled()], [true, false]);
  save({ ok: false });
  await page.getByText('Einstellung nicht gespeichert.').waitFor();
  assert.deepEqual([await box.isChecked(), await box.isEnabled()], [false, true]);
  await page.keyboard.press('Escape');
});

test('where the app can’t repair itself, only the archive is offered', async () => {
  const { page, answers } = alone;
  await alone.push(state(0));
  assert.equal(await page.locator('#repair').count(), 0);
  await page.click('#settings');
  assert.equal(await page.locator('#open-repair').count(), 0);
  answers['download-archive'] = () => ({ ok: false, error: 'Ein Installationsarchiv wird bereits vorbereitet.' });
  await page.click('#download-archive');
  await until(async () => /bereits vorbereitet/.test(await page.innerText('#archive-note')));
});
