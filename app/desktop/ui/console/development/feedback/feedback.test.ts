import assert from 'node:assert/strict';
import { test } from 'node:test';
import { inspect } from '../../../../../../tests/console.ts';
import { openDevelopment } from '../../../../../../tests/development-page.ts';
import { accessible, pictureOf } from '../../../../../../tests/pictures.ts';
import { area, STATE, workspace } from '../../../../../../tests/working-state.ts';
import type { FeedbackJob } from '../../../../../shared/console/feedback-jobs.ts';
import type { DevelopmentLogEntry } from '../../../../../shared/console/review-history.ts';

const AT = 1_787_406_120;

const JOBS: readonly FeedbackJob[] = [
  {
    ticket: 'b27c40e1b27c40e1',
    title: 'Schrift in der Seitenliste der Kontoseite größer',
    state: 'needs-approval',
    level: 5,
    summary: 'Ein Leser von 71 Jahren wünscht sich größere Schrift. Zwei Wege, beide ändern nur die Kontoseite.',
    reason: 'Ab Stufe 5, weil sich der Umbruch der ganzen Seite ändert.',
    updatedAt: AT - 5000,
    proposals: [
      {
        id: '1',
        title: 'Variante 1 · Alles eine Stufe größer',
        description: 'Titel und Angaben wachsen gemeinsam.',
        diff: '- .list { font: 13px/18px }\n+ .list { font: 15px/22px }',
      },
      { id: '2', title: 'Variante 2 · Nur die Namen', description: 'Angaben bleiben klein.' },
    ],
  },
  {
    ticket: '4f1c83a04f1c83a0',
    title: 'Fußzeile verdeckt das Eingabefeld',
    state: 'prepared',
    level: 2,
    summary: 'Auf kleinen Bildschirmen lag die Fußzeile über dem Feld für das neue Passwort.',
    reason: 'Eine Eigenschaft in einer Datei, keine Texte, keine Funktionen.',
    updatedAt: AT,
    proposals: [],
    revision: STATE.id,
    implementationMode: 'automatic',
    implementedAt: AT,
    appliedOperations: [
      { file: 'konto.css', selector: '.foot', property: 'position', before: 'fixed', after: 'sticky' },
    ],
  },
];

const step = (at: number, change: Partial<DevelopmentLogEntry> = {}): DevelopmentLogEntry => ({
  title: 'Arbeitsstand gebaut',
  detail: 'Kontoseite und Anleitung geändert.',
  at,
  area: 'content',
  candidate: STATE.id,
  digest: STATE.digest,
  evidence: '412 von 412 Dateien stimmen mit der Liste überein.',
  ...change,
});

const LINKS = [
  { label: 'Kontoseite ansehen', path: '@mobile:konto.html' },
  { label: 'Kontoseite im Tab', path: 'konto.html' },
  { label: 'Web-App', path: 'app/index.html' },
  { label: 'Hinaus', path: '../../control-room/' },
  { label: 'Hinaus in drei Breiten', path: '@mobile:../../control-room/' },
  { label: 'Mit Frage', path: '@mobile:konto.html?a' },
  { label: 'PC-Vorschau', path: '@native' },
];

test('the owner permits what feedback proposes, and sees what became of it', async (t) => {
  const now = workspace({
    feedback: JOBS,
    feedbackArchive: [{ ...JOBS[0], publishedVersion: '0.44.12', archivedAt: AT } as FeedbackJob],
    developmentLog: { items: [0, 1, 2, 3, 4].map((before) => step(AT - 60 * before, before ? { digest: 'old' } : {})) },
    worker: { enabled: true, configured: true, model: 'klein-2', maxDailyCalls: 50, lastRun: { at: AT, ok: false } },
  });
  const review = await openDevelopment(now, {
    'feedback-approve': { ok: false, status: 409, error: 'Dieser Vorschlag wartet nicht mehr.' },
  });
  t.after(review.close);
  const { page, press, sent } = review;
  const jobs = page.locator('.panel', { hasText: 'Offene Feedbackvorgänge' });
  await jobs.getByText('separate frühere Vorschau; nicht als aktuelle Änderung belegt').waitFor();
  assert.equal(await page.getByText('2 weitere Arbeitsschritte anzeigen').count(), 1);
  assert.equal(await page.getByText('Im oben angezeigten Vorschaupaket enthalten.').count(), 1);
  await jobs.scrollIntoViewIfNeeded();
  await inspect(review, 'feedback-jobs');

  const named = area('content', { items: [{ ...area('').items[0], ticket: `other · ${JOBS[1]?.ticket}` } as never] });
  review.now = { ...now, release: { ...now.release, areas: [named] } };
  await review.poll();
  await jobs.getByText('im aktuellen Arbeitsstand enthalten').waitFor();

  await press('Diese Variante zur Umsetzung erlauben');
  await page.locator('dialog').getByText(`${JOBS[0]?.title} · ${JOBS[0]?.proposals[0]?.title}`).waitFor();
  await press('Bestätigen');
  await page.locator('dialog').getByText('Dieser Vorschlag wartet nicht mehr.').waitFor();
  review.answers['feedback-approve'] = {};
  await press('Bestätigen');
  await page.locator('dialog').waitFor({ state: 'detached' });
  assert.deepEqual(sent('feedback-approve').at(-1), { id: JOBS[0]?.ticket, proposal: '1' });
});

test('a preview opens in three widths, and none leads out of it', async (t) => {
  const access = { server: 'https://tivora.example', word: 'a word' };
  const areas = [area('content', { links: LINKS })];
  const review = await openDevelopment(workspace({ release: { areas } }), { 'native-access': { access } });
  t.after(review.close);
  const { page, press } = review;
  await page.getByText('PC-Paket wird noch geprüft').waitFor();
  const line = page.locator('.dev-error');
  for (const wrong of ['Hinaus in drei Breiten', 'Mit Frage']) {
    await press(wrong);
    await line.getByText('Ungültiger Vorschaupfad').waitFor();
    assert.equal(await page.locator('dialog').count(), 0);
  }
  const hrefs = await page
    .locator('.dev-card .acts a')
    .evaluateAll((all) => all.map((each) => each.getAttribute('href')));
  assert.deepEqual(hrefs, [`/review.php/c/${STATE.id}/konto.html`, `/app/preview/${STATE.id}/app/index.html`]);

  await press('Kontoseite ansehen');
  const frame = page.locator('dialog iframe');
  const width = () => frame.evaluate((element) => element.getBoundingClientRect().width);
  assert.equal(await width(), 390);
  for (const [name, expected] of [
    ['Tablet · 768 px', 768],
    ['Desktop · 1280 px', 1280],
  ] as const) {
    await press(name);
    assert.equal(await width(), expected);
  }
  await accessible(page, 'dialog');
  await pictureOf(page, 'console-preview');
  await press('Schließen');

  review.now = workspace({ release: { areas }, components: { pcapp: { checks: { passed: true } } } });
  await review.poll();
  const saved = page.waitForEvent('download');
  await press('PC-Vorschauzugang erstellen');
  const file = await saved;
  assert.equal(file.suggestedFilename(), 'preview-access.json');
  const content = Buffer.concat(await (await file.createReadStream()).toArray());
  assert.equal(String(content), JSON.stringify(access, null, 2));
});
