import assert from 'node:assert/strict';
import { test } from 'node:test';
import { inspect, openConsole, published } from '../../../../../tests/console.ts';
import { openDevelopment } from '../../../../../tests/development-page.ts';
import { accessible } from '../../../../../tests/pictures.ts';
import { until } from '../../../../../tests/waiting.ts';
import { readyRelease, STATE, workspace } from '../../../../../tests/working-state.ts';
import type { PublicationProgress } from '../../../../shared/console/publication-progress.ts';

/** A state in which the owner has ticked everything. */
const READY = workspace({ release: readyRelease });

test('nothing asks for a tick that was just set, or calls all done while a point is open', async (t) => {
  const since = { at: 1, candidate: STATE.id, changed: false, descriptionChanged: false, files: [] };
  const areas = readyRelease.areas?.map((area) => ({
    ...area,
    items: area.items.map((item) => ({ ...item, sinceApproval: since })),
  }));
  const blockers = [{ message: 'Der Datenträger ist voll.' }];
  const review = await openDevelopment(workspace({ release: { ...readyRelease, ...(areas && { areas }), blockers } }));
  t.after(review.close);
  await review.page.getByText('1 offener Punkt vor der Veröffentlichung').waitFor();
  const words = (await review.page.textContent('.releases')) ?? '';
  assert.match(words, /Dieser Punkt ist seitdem unverändert/);
  assert.doesNotMatch(words, /erneut erforderlich|sind erfüllt/);
});

test('a tick shows what the server has confirmed, and one is saved at a time', async (t) => {
  let confirm = (_: object) => {};
  const review = await openDevelopment(workspace(), {
    'approval-check': () => new Promise<object>((done) => (confirm = done)),
  });
  t.after(review.close);
  const { page, sent, press } = review;
  await page.getByText('3 offene Punkte vor der Veröffentlichung').waitFor();
  await press('Zu Website · Inhalte & Funktionen');
  await page.getByText('Seitdem wurde account.js geändert.').waitFor();
  await inspect(review, 'development');

  const box = page.getByLabel('Diesen Änderungspunkt geprüft · Kontoseite', { exact: true });
  const whole = page.getByLabel('Funktionen & Technik · gesamte Gruppe freigeben');
  const line = page.locator('.dev-error');
  await box.click();
  await until(() => sent('approval-check').length === 1);
  await until(() => box.isDisabled());
  assert.equal(await box.isChecked(), false);
  await whole.click();
  await line.getByText('Eine Freigabe wird gerade gespeichert. Bitte kurz warten.').waitFor();
  review.now = READY;
  confirm({});
  await until(() => box.isChecked());
  // Nothing is left to be saved: the window may close.
  const closing = () => window.dispatchEvent(new Event('tivora-admin-may-close', { cancelable: true }));
  assert.ok(await page.evaluate(closing));
  // The focus stays on the box, so the next one is a key away.
  assert.ok(await whole.evaluate((element) => element === document.activeElement));
  await page.getByText('Veröffentlichung bereit · keine Sperren').waitFor();
  assert.deepEqual(sent('approval-check'), [
    { ...STATE, area: 'content', item: 'account', approved: true, approvalRevision: 'one' },
  ]);

  review.answers['approval-check'] = { ok: false, status: 409, error: 'Der Stand ist neuer.' };
  await whole.click();
  await line.getByText('Der tatsächliche Serverstand wird neu angezeigt. Der Stand ist neuer.').waitFor();
  assert.equal(await whole.isChecked(), true);
  assert.deepEqual(sent('approval-check').at(-1), {
    ...STATE,
    area: 'group:product',
    item: null,
    approved: false,
    approvalRevision: 'one',
  });

  // The tick was saved, but the line was cut before anybody heard of it.
  const { workspace: current = {} } = review.answers;
  const cut = { ok: false, status: 502, error: 'Keine Verbindung.' };
  Object.assign(review.answers, { 'approval-check': cut, workspace: cut });
  review.now = workspace();
  await box.click();
  await line.getByText('wird neu angezeigt. Keine Verbindung.').waitFor();
  review.answers.workspace = current;
  await review.poll();
  await until(async () => !(await box.isChecked()));
  assert.equal(await line.isVisible(), false);
});

test('only the owner’s password lets changes go out by themselves', async (t) => {
  const review = await openDevelopment(workspace(), {
    'approval-policy': { ok: false, status: 403, error: 'Das Passwort stimmt nicht.' },
  });
  t.after(review.close);
  const { page, sent, press } = review;
  await page.getByRole('switch', { name: 'Automatische Bereichsfreigabe · Website · Inhalte & Funktionen' }).click();
  await press('Automatik aktivieren');
  assert.equal(sent('approval-policy').length, 0);
  await accessible(page, 'dialog');
  const password = page.getByLabel('Dein Inhaberpasswort');
  await password.fill('falsch');
  await page.keyboard.press('Enter');
  await page.locator('dialog').getByText('Das Passwort stimmt nicht.').waitFor();
  assert.equal(await password.inputValue(), '');
  review.answers['approval-policy'] = {};
  await password.fill('richtig');
  await press('Automatik aktivieren');
  await page.locator('dialog').waitFor({ state: 'detached' });
  assert.deepEqual(sent('approval-policy').at(-1), {
    ...STATE,
    area: 'content',
    enabled: true,
    approvalRevision: 'one',
    password: 'richtig',
  });

  // All is published, but something is wrong with that, and the next state would go out by itself.
  const areas = workspace().release.areas.map((each) => ({ ...each, automatic: true }));
  review.now = { ...PUBLISHED, release: { ...PUBLISHED.release, areas, blockers: ['Eine Datei fehlt.'] } };
  await review.poll();
  await page.getByText('0 offene Änderungen').waitFor();
  await page.getByText('Eine Datei fehlt.', { exact: true }).waitFor();
  await page.locator('summary', { hasText: 'Automatische Bereichsfreigabe' }).click();
  await page.getByRole('switch').last().click();
  await press('Bestätigen');
  await until(() => sent('approval-policy').length === 3);
  assert.equal(sent('approval-policy').at(-1)?.enabled, false);
});

const RUNNING: PublicationProgress = {
  ...STATE,
  txid: STATE.id,
  phase: 'copy',
  workerState: 'active',
  running: true,
  operationPercent: 87.4,
  stagePercent: 64.3,
  version: '0.44.13',
  started: 100,
  updated: 114,
  serverNow: 114,
  sequence: 7,
  file: 'anleitung/bilder/gratweg-morgen.webp',
  transfer: { known: true, filesDone: 268, filesTotal: 412, bytesDone: 24.1e6, bytesTotal: 37.5e6 },
  areas: {
    website: {
      changed: true,
      transfer: { known: true, filesDone: 268, filesTotal: 412, bytesDone: 24.1e6, bytesTotal: 37.5e6 },
      stage: { phase: 'copy', filesDone: 268, filesTotal: 412 },
    },
  },
};
const PUBLISHED = workspace({
  release: {
    ...readyRelease,
    ready: false,
    alreadyPublished: true,
    published: { candidate: STATE.id, candidateDigest: STATE.digest },
  },
});

test('one click publishes once, whatever becomes of its answer, and the end is celebrated once', async (t) => {
  let answer = (_: object) => {};
  const review = await openDevelopment(READY, {
    'release-publish': () => new Promise<object>((done) => (answer = done)),
  });
  t.after(review.close);
  const { page, sent, press } = review;
  const button = page.getByRole('button', { name: 'Version 0.44.13 veröffentlichen' });
  await button.click();
  await page.getByText('Veröffentlichung angefragt · Serverbestätigung wird abgerufen.').waitFor();
  assert.ok(await button.isDisabled());

  review.progress = RUNNING;
  const running = { publicationState: { running: true, recoverable: false }, ready: false };
  review.now = workspace({
    transaction: { txid: STATE.id },
    progress: RUNNING,
    release: { ...readyRelease, ...running, baseline: { transaction: { alreadyUpdated: 11, files: 18 } } },
  });
  await press('Status jetzt prüfen');
  await page.getByText('Serverarbeiter aktiv · Status wird regelmäßig geprüft.', { exact: true }).waitFor();
  // The server says that the same publication runs already: that is no failure to tell.
  answer({ ok: false, status: 409, error: 'Der freigegebene Wechsel läuft bereits.' });
  await page.getByText('Veröffentlichung läuft · gesicherter Versionswechsel').waitFor();
  // A poll may have told the same before the answer came; then the answer's words stay in the error line.
  await page.locator('.dev-error').getByText('Der freigegebene Wechsel läuft bereits.').waitFor();
  await press('Ansicht neu laden');
  await until(async () => !(await page.locator('.dev-error').isVisible()));
  assert.ok(await button.isDisabled());
  await inspect(review, 'publishing');

  review.progress = { ...RUNNING, phase: 'complete', running: false, sequence: 8 };
  review.now = PUBLISHED;
  await page.getByText('Version 0.44.13 ist veröffentlicht!').waitFor();
  // The banner goes by itself, and on a slow machine before anybody has closed it or looked at the page below.
  await Promise.race([press('Erfolgsmeldung schließen'), page.locator('.celebration').waitFor({ state: 'detached' })]);
  await page.getByText('0 offene Änderungen').waitFor();
  await inspect(review, 'published');
  assert.deepEqual([await page.locator('.celebration, canvas').count(), sent('release-publish')], [0, [STATE]]);
});

test('whose publication failed may begin it again, also when its answer was lost', async (t) => {
  const cut = { ok: false, status: 502, error: 'Keine Verbindung.' };
  const review = await openDevelopment(READY, { 'release-publish': cut });
  t.after(review.close);
  const { page } = review;
  const button = page.getByRole('button', { name: 'Version 0.44.13 veröffentlichen' });
  await button.click();
  await page.locator('.dev-error').getByText('Veröffentlichungsstatus noch offen').waitFor();
  assert.ok(await button.isDisabled());
  const message = 'Auf dem Server ist kein Platz mehr.';
  review.progress = { ...RUNNING, phase: 'failed', running: false, workerState: 'inactive', message };
  await until(() => button.isEnabled());
});

test('a publication that broke off goes on only when its owner says so', async (t) => {
  const stopped: PublicationProgress = {
    ...RUNNING,
    phase: 'interrupted',
    failedPhase: 'copy',
    workerState: 'inactive',
    running: false,
    recoverable: true,
    message: 'Der Server wurde während der Übernahme beendet.',
    serverNow: 265,
  };
  const review = await openDevelopment(
    workspace({
      transaction: { txid: STATE.id },
      progress: stopped,
      release: { ...readyRelease, ready: false, publicationState: { running: false, recoverable: true } },
    }),
  );
  t.after(review.close);
  review.progress = stopped;
  const { page, sent, press } = review;
  await page.getByText('Serverarbeiter inaktiv · eine bestätigte Wiederaufnahme ist möglich.').waitFor();
  assert.ok(await page.getByRole('button', { name: 'Version 0.44.13 veröffentlichen' }).isDisabled());
  assert.ok(await page.getByLabel('Design · gesamte Gruppe freigeben').isDisabled());
  await inspect(review, 'publishing-interrupted');
  await press('Unterbrochenen freigegebenen Wechsel fortsetzen');
  await press('Bestätigen');
  await until(() => sent('component-recover').length === 1);
});

test('while somebody is busy only what would mislead follows a newer state', async (t) => {
  const review = await openDevelopment(READY);
  t.after(review.close);
  const { page } = review;
  const box = page.getByLabel('Alle Änderungen in diesem Bereich geprüft · Website · Inhalte & Funktionen');
  const button = page.getByRole('button', { name: 'Version 0.44.13 veröffentlichen' });
  await box.focus();
  assert.ok(await button.isEnabled());
  const next = { ...STATE, id: 'stand-next', digest: 'f'.repeat(64) };
  const { working } = READY;
  assert.ok(working);
  review.now = workspace({ working: { ...working, ...next, version: '0.44.14' } });
  await review.poll();
  await page.getByText('⚠ Neuer Arbeitsstand · Ansicht folgt nach deiner Eingabe').first().waitFor();
  assert.deepEqual([await button.isDisabled(), await box.isChecked()], [true, true]);
  await page.getByText('3 offene Punkte vor der Veröffentlichung').waitFor();
  await inspect(review, 'development-waiting');
  await box.blur();
  await review.poll();
  await page.getByRole('button', { name: 'Version 0.44.14 veröffentlichen' }).waitFor();
});

test('a status that can’t be read keeps what stands there, and is tried again', async (t) => {
  const review = await openDevelopment(READY);
  t.after(review.close);
  const { page, answers } = review;
  await page.getByText('Veröffentlichung bereit · keine Sperren').waitFor();
  const { workspace: current = {} } = answers;
  answers.workspace = { ok: false, status: 500, error: 'Gerade nicht.' };
  await review.poll();
  await page.getByText('Status konnte nicht erneuert werden: Gerade nicht.').waitFor();
  assert.ok(await page.getByText('Veröffentlichung bereit · keine Sperren').isVisible());
  answers.workspace = current;
  await review.poll();
  await until(async () => !(await page.locator('.dev-error').isVisible()));
});

test('in the app, the page leads to where it can ask', async (t) => {
  const console = await openConsole({
    page: 'development',
    answers: { protected: { ok: false, error: 'Noch nicht.' } },
  });
  t.after(console.close);
  await console.page.getByText('Noch nicht.').first().waitFor();
  assert.deepEqual(console.asked, [['protected', { page: 'development' }]]);
  console.answers.protected = {};
  await console.page.getByRole('button', { name: 'Erneut öffnen' }).click();
  await console.page.getByText('wurde im geschützten Fenster geöffnet.').first().waitFor();
});

test('other scripts of the page find its parts by their names', async (t) => {
  const { page, close } = await openDevelopment(READY);
  t.after(close);
  await published(page, 'TivoraPublicationProgress');
  const found = await page.evaluate((record) => {
    const { TivoraPublicationProgress, TivoraReleaseCelebration, TivoraDevelopmentPresentation } =
      globalThis as unknown as typeof import('./outside.ts');
    const panel = document.createElement('section');
    const place = document.createElement('div');
    document.body.append(panel, place);
    const repaint = TivoraPublicationProgress.render(panel, {});
    const hidden = panel.hidden;
    const isSame = TivoraPublicationProgress.render(panel, record) === repaint;
    const { areaLayout, absentAreaCard } = TivoraDevelopmentPresentation;
    areaLayout(place, [{ id: 'own', label: 'Eigenes' }, { id: 'content' }] as never, ({ id }) => {
      const card = document.createElement('article');
      card.textContent = id;
      return card;
    });
    const cards = [...place.querySelectorAll('article')].map(({ textContent }) => textContent?.slice(0, 8));
    const banners = [undefined, { version: '1.2', txid: 'a' }, { version: '1.2.3' }, { version: '1.2.3', txid: 'a' }];
    return {
      panel: [hidden, isSame, panel.hidden, panel.dataset.phase],
      cards: [cards.length, cards[1], cards.at(-1)],
      absent: absentAreaCard('plugin')?.querySelector('h4')?.textContent,
      banners: [...banners, banners.at(-1)].map((given) => TivoraReleaseCelebration(given) !== undefined),
    };
  }, RUNNING);
  assert.deepEqual(found, {
    panel: [true, true, false, 'copy'],
    cards: [11, 'content', 'own'],
    absent: 'Browser-Plugin',
    banners: [false, false, false, true, false],
  });
});
