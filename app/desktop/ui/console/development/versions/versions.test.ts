import assert from 'node:assert/strict';
import { test } from 'node:test';
import { inspect, published } from '../../../../../../tests/console.ts';
import { openDevelopment } from '../../../../../../tests/development-page.ts';
import { until } from '../../../../../../tests/waiting.ts';
import { STATE, workspace } from '../../../../../../tests/working-state.ts';
import type { AuditRow, LedgerRelease, VersionLedger } from '../../../../../shared/console/review-history.ts';
import { isPreview } from '../ground/links.ts';
import { levelOf, rankRows } from './audit-levels.ts';
import { findReleases } from './ledger-search.ts';
import { newerVersion } from './product-versions.ts';

const AT = 1_787_406_120;
const DAY = 86_400;

const released = (part: number, title: string, texts: readonly string[]): LedgerRelease => ({
  id: `stand-${part}`,
  version: `0.44.${part}`,
  title,
  basisState: 'published',
  at: AT - (13 - part) * 2 * DAY,
  sourceStatus: 'Veröffentlicht',
  changes: texts.map((text) => ({ id: `content/${text}`, text, areas: ['content'], basisState: 'published' })),
});

const LEDGER: VersionLedger = {
  enabled: true,
  counts: { releases: 4, changes: 8, covered: 2, required: 2 },
  releases: [
    {
      id: STATE.id,
      version: '0.44.13',
      title: 'Kontoseite und Anleitung',
      basisState: 'open',
      at: AT,
      sourceStatus: 'In Prüfung',
      artifactLinks: [{ path: `/review.php/c/${STATE.id}/index.html` }, { path: '/review.php/c/../../control-room/' }],
      changes: [
        {
          id: 'design.website/account-look',
          text: 'Kontoseite · Aussehen',
          detail: '22.08.2026, 13:38 · 2 Dateien · 31,4 KB',
          areas: ['design.website'],
          basisState: 'included',
          itemLinks: [{ area: 'design.website', item: 'account-look', title: 'Kontoseite · Aussehen', approved: true }],
        },
        {
          id: 'content/guide',
          text: 'Anleitung',
          detail: '22.08.2026, 13:41 · 12 Dateien · 1,84 MB',
          areas: ['content'],
          basisState: 'open',
          itemLinks: [{ area: 'content', item: 'guide', title: 'Anleitung', approved: false }],
        },
      ],
    },
    released(12, 'Anmeldung', ['Kontoseite', 'Startseite']),
    released(11, 'Anleitung', ['Anleitung', 'Downloads', 'Impressum']),
    released(10, 'Mitmachen', ['Mitmachen']),
  ],
};

const AUDIT: readonly AuditRow[] = [
  {
    status: 'Umgesetzt',
    title: 'Jeder Link führt zu einer Seite',
    detail: 'Alle 214 Links führen in beiden Ständen zu einer Seite.',
    evidence: '27 Dateien',
  },
  {
    status: 'Nicht umgesetzt',
    title: 'Keine Seite lädt mehr als 500 KB',
    detail: 'Im Arbeitsstand lädt eine Seite mehr.',
    evidence: 'anleitung.html',
  },
];

const point = (part: number, digest: string) => ({
  id: `stand-${part}`,
  digest,
  at: AT - (13 - part) * DAY,
  reason: `Veröffentlicht als Version 0.44.${part} · Kontoseite`,
});
const HISTORY = [point(13, STATE.digest), point(12, 'c'.repeat(64)), point(11, 'b'.repeat(64))];

const versions = (website: string) => ({
  website: { label: `SITE.0.26.44.${website}`, version: `0.44.${website}` },
  windows: { label: 'WIN.0.26.44.2', version: '0.44.2' },
});

const FULL = workspace({
  history: HISTORY,
  versionHistory: LEDGER,
  release: {
    audit: AUDIT,
    published: {
      candidate: 'stand-12',
      candidateDigest: 'c'.repeat(64),
      versions: { ...versions('12'), controlroom: { label: 'CTRL.0.26.2.12', version: '0.2.12' } },
    },
    nextVersions: { ...versions('13'), controlroom: { label: 'CTRL.0.26.2.11', version: '0.2.11' } },
  },
});

test('the colour of a requirement follows its words, and rows of one colour keep their order', () => {
  const levels = {
    'Nicht umgesetzt': 'red',
    'NICHT IMPLEMENTIERT, Prüfung offen': 'red',
    'Noch nicht geprüft': 'orange',
    'Teilweise umgesetzt': 'orange',
    'Prüfung am Gerät offen': 'orange',
    'Im Store noch offen': 'violet',
    'Umgesetzt, ausgeschaltet': 'blue',
    'Bestand erhalten': 'green',
    Unklar: 'orange',
  };
  assert.deepEqual(Object.fromEntries(Object.keys(levels).map((status) => [status, levelOf({ status })])), levels);
  assert.equal(levelOf({ status: 'fehlgeschlagen', color: 'green' }), 'green');
  const rows = ['Umgesetzt', 'Fehlgeschlagen', 'Geprüft', 'Teilweise'].map((status) => ({ ...AUDIT[0], status }));
  const ranked = (...wanted: ['all' | 'violet', 'severity' | 'reverse' | 'original']) =>
    rankRows(rows as AuditRow[], ...wanted).map(({ status }) => status);
  assert.deepEqual(ranked('all', 'severity'), ['Fehlgeschlagen', 'Teilweise', 'Umgesetzt', 'Geprüft']);
  assert.deepEqual(ranked('all', 'reverse'), ['Umgesetzt', 'Geprüft', 'Teilweise', 'Fehlgeschlagen']);
  assert.deepEqual(ranked('violet', 'original'), []);
});

test('versions compare only as versions, and a link to a preview never leaves it', () => {
  const newer = [
    ['1.10.0', '1.9.9'],
    ['01.2.3', '1.2.2'],
    ['1.2.3', '1.2.3'],
    ['1.2', '1.1'],
    ['1.2.3', undefined],
  ] as const;
  assert.deepEqual(
    newer.map(([one, other]) => newerVersion(one, other)),
    [true, false, false, false, false],
  );
  const paths = {
    '/review.php/c/stand-1/index.html': true,
    '/app/preview/work-1/app/': true,
    '/review.php/c/stand-1/../../../control-room/': false,
    '/review.php/c/../control/': false,
    '/review.php/c/stand-1/%2e%2e/%2E./x': false,
    '/review.php/c/stand-1/..\\..\\x': false,
    '//elsewhere.example/review.php/c/x/': false,
  };
  assert.deepEqual(Object.fromEntries(Object.keys(paths).map((path) => [path, isPreview(path)])), paths);
});

test('an area’s name finds its releases, and only what is named itself shows of them', () => {
  const areas = FULL.release.areas.map((area) => ({ ...area, label: area.id === 'content' ? 'Inhalte' : 'Design' }));
  const found = (...wanted: [string, 'all' | 'pending' | 'published']) =>
    findReleases({ ...FULL, release: { ...FULL.release, areas } }, ...wanted).flatMap(({ release, changes }) =>
      changes ? `${release.version}: ${changes.length}` : [],
    );
  assert.deepEqual(found('INHALTE', 'published'), ['0.44.12: 0', '0.44.11: 0', '0.44.10: 0']);
  assert.deepEqual(found('design.web', 'all'), []);
  assert.deepEqual(found('start', 'all'), ['0.44.12: 1']);
  assert.deepEqual(found('0.44.1', 'pending'), ['0.44.13: 2']);
});

test('the owner finds each version and change, what still needs a tick, and the way back', async (t) => {
  const review = await openDevelopment(FULL, { 'work-restore': { ok: false, status: 409, error: 'Gerade nicht.' } });
  t.after(review.close);
  const { page, press, sent } = review;
  const fold = (name: string) => page.locator('summary', { hasText: name });
  const releases = () => page.locator('.version:not([hidden]) > summary .cut').allTextContents();
  await page.getByRole('heading', { name: 'Arbeitsstand SITE.0.26.44.13 · D34' }).waitFor();
  await page.getByText('CTRL.0.26.2.12 · Bleibt separat veröffentlicht').waitFor();
  await fold('Arbeitsgeschichte').click();
  await fold('Alle Versionen').click();
  await fold('0.44.13').click();
  await fold('Anforderungsabgleich').click();
  await page.mouse.move(0, 0);
  await inspect(review, 'versions');
  assert.deepEqual([await page.locator('.version a').count(), await page.locator('.version li').count()], [1, 2]);

  const search = page.getByLabel('Versionshistorie durchsuchen');
  await search.fill(' ANLEITUNG ');
  assert.deepEqual(await releases(), ['Kontoseite und Anleitung · 2 Änderungen', 'Anleitung · 3 Änderungen']);
  const filter = page.getByLabel('Versionshistorie nach Freigabestand filtern');
  await filter.selectOption('published');
  assert.deepEqual(await releases(), ['Anleitung · 3 Änderungen']);
  await search.fill('impressum');
  assert.deepEqual(await releases(), ['Anleitung · 1 Änderung']);
  await page.getByLabel('Nach Statusfarbe filtern').selectOption('violet');
  await search.fill('nirgends');
  await search.blur();
  review.now = { ...FULL, feedback: [], release: { ...FULL.release, remaining: 1 } };
  await review.poll();
  await page.getByText('1 Änderungspunkt noch ohne Häkchen').waitFor();
  await page.getByText('Keine Version passt zu deiner Suche.').waitFor();
  await page.getByText('Keine Punkte in dieser Farbe.').waitFor();

  await search.fill('');
  await filter.selectOption('all');
  // The version is still open, as it was left.
  await press('○ Website · Inhalte & Funktionen · Anleitung');
  assert.ok(await page.getByLabel('Diesen Änderungspunkt geprüft · Anleitung', { exact: true }).isVisible());

  assert.equal(await page.getByRole('button', { name: 'Als Arbeitsstand wiederherstellen' }).count(), 2);
  await press('Als Arbeitsstand wiederherstellen');
  // The dialogue names the state: in the list, many buttons look the same.
  await page
    .locator('dialog')
    .getByText(HISTORY[1]?.reason ?? '')
    .waitFor();
  await press('Bestätigen');
  await page.locator('dialog').getByText('Gerade nicht.').waitFor();
  review.answers['work-restore'] = {};
  // Once all is published, the way back stays.
  const { id, digest } = STATE;
  review.now = workspace({
    history: HISTORY,
    versionHistory: LEDGER,
    release: { alreadyPublished: true, published: { candidate: id, candidateDigest: digest } },
  });
  await press('Bestätigen');
  await page.getByText('0 offene Änderungen').waitFor();
  assert.deepEqual(sent('work-restore').at(-1), { id: 'stand-12', digest: 'c'.repeat(64) });
  assert.equal(await page.getByRole('button', { name: 'Als Arbeitsstand wiederherstellen' }).count(), 2);
  assert.equal(await fold('Alle Versionen').count(), 0);
});

test('among ten thousand changes, a letter draws only what is open', async (t) => {
  const texts = Array.from({ length: 50 }, (_, at) => `Kontoseite ${at} neu gefasst`);
  const releases = Array.from({ length: 200 }, (_, at) => released(at, `Anleitung ${at}`, texts));
  const counts = { releases: 200, changes: 10_000 };
  const review = await openDevelopment(workspace({ versionHistory: { enabled: true, counts, releases } }));
  t.after(review.close);
  const { page } = review;
  await page.locator('summary', { hasText: 'Alle Versionen' }).click();
  await page.locator('.version > summary').first().click();
  await page.locator('.version li').first().waitFor();
  assert.equal(await page.locator('.version li').count(), 50);
  // Each letter draws the releases and the changes of the open ones, never ten thousand rows.
  const search = page.getByLabel('Versionshistorie durchsuchen');
  for (const [word, found] of [
    ['4', 200],
    ['Anleitung 49', 1],
    ['x', 0],
    ['', 200],
  ] as const) {
    await search.fill(word);
    await until(async () => (await page.locator('.version:not([hidden])').count()) === found);
    assert.ok((await page.locator('.version li').count()) <= 50);
  }
});

test('other scripts of the page note changes, and draw the overview for themselves', async (t) => {
  const review = await openDevelopment(FULL);
  t.after(review.close);
  const { page } = review;
  await published(page, 'TivoraDevelopmentPresentation');
  const url = '/app/preview/work-0042-draft-schrift/app/r/0.44.13/desktop/ui/index.html';
  const drawn = await page.evaluate(
    ({ workspace: { working, release, versionHistory }, url }) => {
      const { TivoraDevelopmentPresentation } = globalThis as unknown as typeof import('../outside.ts');
      const draw = (version: string, given: string) =>
        TivoraDevelopmentPresentation.versionOverview({ ...working, version } as never, release, versionHistory, {
          workingId: '',
          kind: 'preliminary',
          items: [{ title: 'Schrift', detail: 'Schrift' }],
          url: given,
        });
      return [draw('0.44.13', url), draw('0.44.14', `${url}?x`)].map((overview) => [
        Array.from(overview?.querySelectorAll('li') ?? [], ({ textContent }) => textContent),
        overview?.querySelectorAll('a').length,
      ]);
    },
    { workspace: FULL, url },
  );
  const items = FULL.release.areas.flatMap((area) => area.items.map(({ title, after }) => title + after));
  const told = LEDGER.releases[0]?.changes.map(({ text, detail }) => text + detail) ?? [];
  // The ledger's entry counts only for this very version.
  assert.deepEqual(drawn, [
    [[...told, 'Schrift'], 1],
    [[...items, 'Schrift'], 0],
  ]);
});
