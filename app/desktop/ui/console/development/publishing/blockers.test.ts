import assert from 'node:assert/strict';
import { test } from 'node:test';
import { area, readyRelease, STATE, workspace } from '../../../../../../tests/working-state.ts';
import type { ReviewRelease, ReviewWorkspace } from '../../../../../shared/console/review-workspace.ts';
import { cardWords, newestWords } from '../approval/area-card.ts';
import { isOlder, publishedWorkspace, releaseCompletionMatches } from '../ground/publication-rules.ts';
import { openPoints } from './blockers.ts';

const CLEAR = { areas: [], changed: 0, remaining: 0 };
const OPEN = { ...STATE, message: 'Zeit abgelaufen', at: 1, outcome: 'unknown' } as const;

test('every open point is named once, with its next step', () => {
  const codes = (release: Partial<ReviewRelease>, more: Partial<ReviewWorkspace> = {}, failure?: typeof OPEN) => {
    const { points, unconfirmed } = openPoints(workspace({ ...more, release }), failure);
    return [...points.map(({ code }) => code), ...(unconfirmed ? [`(${unconfirmed.code})`] : [])];
  };
  const unchecked = area('content', { label: 'Inhalte', checksPassed: false, items: [] });
  const stopped = { ...STATE, phase: 'interrupted', message: 'Beendet', recoverable: true } as const;
  for (const [name, found, expected] of [
    ['ticks and a check', codes({}), ['owner-approval', 'owner-approval', 'component-check']],
    [
      'the server names the item',
      codes({ blockers: [{ area: 'content', item: 'guide', code: 'own' }] }),
      ['own', 'owner-approval', 'component-check'],
    ],
    [
      'it names the area’s check',
      codes({ areas: [unchecked], blockers: [{ area: 'content', code: 'checks-open' }] }),
      ['checks-open'],
    ],
    [
      'the same in other words',
      codes({ areas: [unchecked], errors: ['Inhalte: Prüfungen noch offen', 'Anderes'] }),
      ['component-check', 'release-gate'],
    ],
    [
      'said twice',
      codes({ ...CLEAR, blockers: ['Eins', 'Eins', { title: 'Eins' }], errors: ['Eins'] }),
      ['release-gate'],
    ],
    ['nothing changed', codes(CLEAR), ['no-change']],
    ['nothing prepared', codes(CLEAR, { working: undefined as never }), ['no-change']],
    ['nobody says why', codes({ ...CLEAR, changed: 2 }), ['(unconfirmed-gate)']],
    ['ready', codes({ ...readyRelease }), []],
    ['it runs', codes({ ...CLEAR, publicationState: { running: true, recoverable: false } }), []],
    ['it broke off', codes(CLEAR, { progress: stopped }), ['publication-failed']],
    ['another one broke off', codes({ ...readyRelease }, { progress: { ...stopped, id: 'other' } }), []],
    ['nobody knows how it ended', codes({ ...readyRelease }, {}, OPEN), ['publication-outcome-unknown']],
  ] as const) {
    assert.deepEqual(found, expected, name);
  }
  const steps = ['Die Vergleichsbasis fehlt', 'Ein Wechsel ist offen', 'Nachweis fehlt'].map(
    (message) =>
      openPoints(workspace({ release: { ...CLEAR, errors: [message] } }), undefined).points[0]?.action.split(' ')[0],
  );
  assert.deepEqual(steps, ['Diesen', 'Den', 'Den']);
});

test('an area says whether it may go out, also while its page shows an earlier state', () => {
  const approved = { approved: true };
  const plugin = area('plugin', approved);
  const policy = { valid: true, externalReviewDeferred: true, candidate: STATE };
  const store = workspace({
    components: { plugin: { checks: { externalStoreReview: false } } },
    release: { areas: [plugin], storeReleasePolicy: policy },
  });
  const words = (change: Parameters<typeof area>[1]) => {
    const { ready, badge } = cardWords(area('content', change), workspace());
    return `${ready} ${badge}`;
  };
  assert.deepEqual(
    [
      words({ changed: false }),
      words({ checksPassed: false }),
      words({ ...approved, checksPassed: false }),
      words({}),
      words({ ...approved, automatic: true }),
      words(approved),
    ],
    [
      'true ✓ Keine Änderungen',
      'false ○ Freigabe und Prüfung offen',
      'false ⚠ Freigegeben · Prüfung offen',
      'false ○ Freigabe offen oder zurückgenommen',
      'true ✓ Automatisch',
      'true ✓ Freigegeben',
    ],
  );
  assert.deepEqual(cardWords(plugin, store), {
    ready: false,
    badge: '✓ Lokales Paket freigegeben · Storeprüfung offen',
    line: '1 Änderungspunkt · Lokale Paketprüfung bestanden · externe Storeprüfung separat',
  });

  const shown = workspace({ release: { areas: [plugin] } });
  const badge = (newest: ReviewWorkspace) => newestWords(plugin, shown, newest).badge;
  const next = { ...workspace(), working: { ...STATE, digest: 'other' } } as ReviewWorkspace;
  assert.deepEqual([shown, next, workspace(), store, { ...shown }].map(badge), [
    '✓ Freigegeben',
    '⚠ Neuer Arbeitsstand · Ansicht folgt nach deiner Eingabe',
    '⚠ Bereichsstatus noch nicht bestätigt',
    '⚠ Lokales Paket · Storeprüfung offen',
    '✓ Freigegeben',
  ]);
});

test('only the very same state counts as published, and an older record never replaces a newer one', () => {
  const published = { candidate: STATE.id, candidateDigest: STATE.digest };
  const done = workspace({ release: { published, alreadyPublished: true } });
  const other = { ...published, candidateDigest: 'other' };
  assert.deepEqual(
    [
      publishedWorkspace(done),
      publishedWorkspace({ ...done, transaction: { txid: 'x' } }),
      publishedWorkspace(workspace({ release: { published: other } })),
      releaseCompletionMatches(STATE, done.release, undefined),
      releaseCompletionMatches(undefined, done.release, undefined),
      releaseCompletionMatches(STATE, undefined, { ...STATE, phase: 'complete' }),
      releaseCompletionMatches(STATE, undefined, { phase: 'complete' }),
    ],
    [true, false, false, true, false, true, false],
  );
  const record = { started: 2, updated: 5, sequence: 3 };
  assert.deepEqual(
    [{ ...record, sequence: 2 }, { started: 1, updated: 9 }, { started: 3 }, record].map((each) =>
      isOlder(each, record),
    ),
    [true, true, false, false],
  );
});
