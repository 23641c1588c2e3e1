// The state of updates in the main window's page: the button at the top, the dialogue, the banner and the settings.
import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { rest } from '../../../../tests/at-rest.ts';
import { type AlonePage, openPage, someState } from '../../../../tests/page.ts';
import { accessible, picture } from '../../../../tests/pictures.ts';
import { until } from '../../../../tests/waiting.ts';
import type { UpdateState } from '../../../shared/app-state.ts';

let alone: AlonePage;
before(async () => {
  alone = await openPage();
});
after(() => alone.close());

const push = (update: UpdateState, change = {}) =>
  alone.push(someState({ update, displayVersion: 'WIN.1.26.9.0 · D34', ...change }));
const countRequests = (name: string) => alone.asked.filter(([each]) => each === name).length;
const words = async (selector: string) => {
  const element = alone.page.locator(selector);
  return (await element.isVisible()) ? (await element.innerText()).replace(/\s+/g, ' ').trim() : undefined;
};

async function bothDesigns(name: string, sizes?: Parameters<typeof picture>[2]): Promise<void> {
  for (const theme of ['dark', 'light']) {
    await alone.page.evaluate((chosen) => {
      document.documentElement.dataset.theme = chosen;
    }, theme);
    await picture(alone.page, `${name}-${theme}`, sizes);
  }
}

const knownVersion = { availableVersion: 'WIN.1.26.9.1', canInstall: true } as const;
const loading: UpdateState = {
  ...knownVersion,
  status: 'downloading',
  message: 'Update herunterladen · 34 %',
  percent: 34,
  bytesDone: 34_000_000,
  bytesTotal: 100_000_000,
  elapsedSeconds: 12,
  waitingSeconds: 9,
};
const failure: UpdateState = {
  ...knownVersion,
  status: 'error',
  phase: 'handoff-failed',
  downloaded: true,
  message:
    'Das Update konnte bei „Windows-Bestätigung abwarten“ nicht gestartet werden. Die bisherige App bleibt verfügbar. Automatische Wiederholungen sind für diese Version angehalten. Bitte „Erneut versuchen“ anklicken. (UPDATE_NATIVE_TIMEOUT)',
};
const ready = (seconds: number): UpdateState => ({
  ...knownVersion,
  status: 'ready',
  downloaded: true,
  restartAt: Date.now() + seconds * 1000,
  message:
    'Update ist geprüft. Tivora sichert deine Entwürfe und startet in zwei Minuten neu. Du kannst jetzt installieren oder den Neustart verschieben.',
});

test('the button at the top says how the version stands, and does what fits', async () => {
  const { page } = alone;
  for (const [update, label, does] of [
    [{ status: 'idle', message: '' }, '↻ Version prüfen', 'dialog, find-update'],
    [{ status: 'current', message: '' }, '✓ Aktuell', 'find-update'],
    [{ ...knownVersion, status: 'available', message: '' }, '✦ Aktualisieren', 'dialog'],
    [{ ...knownVersion, status: 'checking', message: '' }, '✦ Aktualisieren', 'dialog'],
    [loading, '↻ Prüfung / Update läuft …', 'dialog'],
    [ready(60), '✦ Aktualisieren', 'install-update'],
  ] as [UpdateState, string, string][]) {
    await push(update);
    assert.equal(await words('#updates'), `WIN.1.26.9.0 · D34 · ${label}`);
    alone.asked.length = 0;
    await page.click('#updates');
    // The first dialogue has to load.
    if (does.startsWith('dialog')) await page.waitForSelector('#updates-dialog[open]');
    const requests = () => alone.asked.flatMap(([name]) => (/-update$/.test(name) ? [name] : []));
    if (does !== 'dialog') await until(() => requests().length > 0);
    const dialog = await page.locator('#updates-dialog[open]').count();
    assert.equal([...(dialog ? ['dialog'] : []), ...requests()].join(', '), does, label);
    if (dialog) await page.keyboard.press('Escape');
  }
});

test('the dialogue follows a download, and a failure stands in its status line', async () => {
  const { page } = alone;
  await push(loading);
  await page.click('#updates');
  await page.waitForSelector('#updates-dialog[open]');
  assert.match(
    (await words('#updates-dialog .progress')) ?? '',
    /^34 % · 32,4 von 95,4 MiB · 12 Sek\. · Seit 9 Sekunden keine neuen Daten/,
  );
  assert.ok(await page.isDisabled('#updates-install'));
  await picture(page, 'update-loading');
  await push(failure);
  assert.equal(await words('#updates-status'), failure.message);
  assert.equal(await words('#updates-dialog .progress'), undefined);
  await accessible(page, '#updates-dialog');
  await bothDesigns('update-failed');
  await push(ready(94));
  await bothDesigns('update', ['narrow', 'wide']);
  await page.keyboard.press('Escape');
});

test('the banner counts down, moves nothing, and offers another try after a failure', async () => {
  const { page } = alone;
  await push({ status: 'current', message: '' });
  const places = () =>
    page.evaluate(() =>
      ['.sheet', '.composer', '.foot'].map((part) =>
        JSON.stringify(document.querySelector(part)?.getBoundingClientRect()),
      ),
    );
  const before = await places();
  await push(ready(94));
  const seconds = async () => {
    const banner = /^Neustart für das Update in (\d+) Sekunden\..* Jetzt installieren Später$/;
    return Number(banner.exec((await words('.restart-banner')) ?? '')?.[1]);
  };
  const first = await seconds();
  assert.ok(first > 60 && first <= 94, `${first} seconds`);
  assert.deepEqual(await places(), before);
  await until(async () => (await seconds()) < first);
  await accessible(page);
  await bothDesigns('update-banner', ['narrow', 'wide']);
  await push(ready(-5));
  assert.match((await words('.restart-banner')) ?? '', /in 0 Sekunden/);

  await push(failure);
  await bothDesigns('update-banner-failed');
  alone.answers['install-update'] = () => ({ ok: false, error: 'Eine Updatevorbereitung läuft bereits.' });
  await page.click('.restart-banner button:text("Erneut versuchen")');
  await page.waitForSelector('#toast :text("Eine Updatevorbereitung läuft bereits.")');
  await page.click('.restart-banner button:text("Später")');
  await until(() => countRequests('defer-restart') === 1);
  await push({ ...knownVersion, status: 'deferred', message: '' });
  assert.equal(await words('.restart-banner'), undefined);
});

test('a press that meant what stood there a moment ago restarts nothing', async () => {
  const { page } = alone;
  await page.clock.install();
  await page.clock.pauseAt(Date.now() + 60_000);
  const press = async () => {
    await page.mouse.down();
    await page.mouse.up();
  };
  const current: UpdateState = { status: 'current', message: '' };
  async function presses(news: UpdateState): Promise<void> {
    await page.clock.runFor(500);
    const before = countRequests('install-update');
    await push(news);
    await press();
    assert.equal(countRequests('install-update'), before, news.status);
    // Whoever presses once more means it.
    await press();
    await until(() => countRequests('install-update') > before);
  }
  // The banner lies over the tool bar, or the last line.
  await push(ready(94));
  await rest(page.locator('.restart-banner .btn.soft'));
  await push(current);
  await presses(ready(94));

  // In the dialogue, the main button comes where the search was.
  await push({ ...current, status: 'idle' });
  await page.click('#updates');
  await rest(page.locator('#updates-check'));
  await presses({ ...knownVersion, status: 'available', message: '' });
  await page.keyboard.press('Escape');
  await page.clock.resume();
  await push(current);
});

test('while an update is handed over nothing can be typed; when that fails, one goes on where one was', async () => {
  const { page } = alone;
  await page.click('#message');
  await page.keyboard.type('Ich bin ');
  await alone.holdInput(true);
  await page.keyboard.type('nicht ');
  await alone.holdInput(false);
  await page.keyboard.type('da');
  assert.equal(await page.inputValue('#message'), 'Ich bin da');
});

test('the settings try the notice, and what is typed there stays while an update goes on', async () => {
  const { page } = alone;
  await page.evaluate(() => document.querySelector<HTMLElement>('#settings')?.click());
  await page.fill('#name-input', 'Mira');
  await page.uncheck('#update-sound-input');
  await push(loading);
  assert.deepEqual(
    [await page.inputValue('#name-input'), await page.isChecked('#update-sound-input'), await words('#update-status')],
    ['Mira', false, loading.message],
  );
  assert.equal(await page.locator('#notification-settings').count(), 0);
  await page.click('#test-notification');
  await until(() => countRequests('test-notice') === 1);
  await page.locator('#check-update').scrollIntoViewIfNeeded();
  await picture(page, 'update-settings');
  await page.click('#settings-dialog footer .main');
  await until(() => countRequests('save-settings') === 1);
  const [, saved] = alone.asked.findLast(([name]) => name === 'save-settings') ?? [];
  assert.equal((saved as { updateSound: boolean }).updateSound, false);
});
