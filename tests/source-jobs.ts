// The worker that prepares changes of the source, in the middle of its work.
import type { DevelopmentWorker, JobSummary, SourceJob } from '../app/shared/console/source-jobs-actions.ts';

const NOW = Math.floor(Date.now() / 1000);
const JOBS = [
  ['Anleitung nennt die Tastenkürzel', 'needs-review'],
  ['Suche findet Umlaute auch ohne Punkte', 'running'],
  ['Statistik als Tabelle herunterladen', 'outcome-unknown'],
  ['Kontoseite lädt schneller', 'cancelled'],
] as const;

export const DEVELOPMENT_JOBS: readonly JobSummary[] = JOBS.map(([title, state], at) => ({
  id: String(at).repeat(32),
  title,
  state,
  updated: NOW - at * 20_000,
}));

export const DEVELOPMENT_WORKER: DevelopmentWorker = {
  state: 'ready',
  scope: 'Bereitet private Änderungsvorschläge vor. Veröffentlicht und installiert nichts.',
  model: 'groß-5',
  configured: true,
  enabled: true,
  lastRun: { at: NOW - 60 },
  runsWithPcOff: false,
  budget: {
    limitMicros: 2_500_000,
    committedAndReservedMicros: 1_184_000,
    remainingMicros: 1_316_000,
    priceBookValidUntil: NOW + 3_000_000,
    conversionMeaning: 'Die Beträge sind eigene Schätzungen nach der Preistabelle, keine Rechnung.',
  },
  limitations: [],
  sourceCatalog: {
    available: true,
    files: Object.fromEntries([
      ...['guide.ts', 'texts-de.ts', 'texts-en.ts', 'shortcuts.ts'].map((name) => [
        `app/guide/${name}`,
        { bytes: 9000 },
      ]),
      ['app/server/admin-ai-large.ts', { bytes: 190_000 }],
      ['app/server/admin-ai-other.ts', { bytes: 7000 }],
      ...Array.from({ length: 17 }, (_, at) => [`app/server/admin-development-${at}.ts`, { bytes: 100 }]),
    ]),
    revision: 'quellen-2026-08-22',
    sourceDigest: 'ab'.repeat(32),
  },
  jobs: DEVELOPMENT_JOBS,
  configurationRevision: 4,
  credential: { projectLabel: 'tivora-entwicklung', revision: 2 },
};

export const jobOf = (summary: JobSummary): SourceJob => ({
  ...summary,
  created: summary.updated - 4000,
  revision: 7,
  instruction: 'Die Anleitung soll alle Tastenkürzel der App nennen.\n\nIn allen vier Sprachen.',
  events: [{ created: summary.updated, event: 'Aufruf begonnen' }],
  ...(summary.state === 'needs-review' && {
    result: {
      summary: 'Die Anleitung nennt nun jedes Kürzel einmal.',
      modelTestSummary: 'Alle Tests der Anleitung laufen durch.',
      patches: [
        { path: 'app/guide/guide.ts', beforeSha256: 'cd'.repeat(32), content: '<script>alert(1)</script>\n+ Strg+K' },
      ],
      providerShellObserved: true,
      providerShellEvidence: [
        { commands: ['npm test -- guide'], outcome: 'beendet', exitCode: 0, stdout: '12 tests', stderr: '' },
      ],
    },
  }),
});
