// A working state as the owner's review shows it: two areas that changed, one of them approved.
//   workspace()                                        some points are open
//   workspace({ release: { ready: true } })            what a test is about
import type {
  ReleaseArea,
  ReleaseItem,
  ReviewRelease,
  ReviewWorkspace,
} from '../app/shared/console/review-workspace.ts';

export const STATE = { id: 'stand-8c41e2f0b7d9', digest: 'd'.repeat(64) } as const;
const AT = 1_787_406_120;

const item = (id: string, title: string, change: Partial<ReleaseItem> = {}): ReleaseItem => ({
  id,
  title,
  before: '19.08.2026, 18:20 · 3 Dateien · 48,2 KB',
  after: '22.08.2026, 13:41 · 3 Dateien · 48,9 KB',
  test: 'Anmelden, den Namen ändern, wieder abmelden.',
  approved: false,
  files: { [`${id}.js`]: { before: 'a'.repeat(64), after: 'b'.repeat(64), size: 31_415 } },
  ...change,
});

export const area = (id: string, change: Partial<ReleaseArea> = {}): ReleaseArea => ({
  id,
  label: '',
  group: id.startsWith('design') ? 'design' : 'product',
  changed: true,
  approved: false,
  checksPassed: true,
  automatic: false,
  components: [],
  links: [],
  items: [item('account', 'Kontoseite')],
  ...change,
});

const AREAS = [
  area('design.website', {
    approved: true,
    items: [
      item('account-look', 'Kontoseite · Aussehen', { approved: true }),
      item('guide-look', 'Anleitung · Aussehen', { approved: true }),
    ],
  }),
  area('content', {
    checksPassed: false,
    components: ['website'],
    items: [
      item('account', 'Kontoseite', {
        sinceApproval: {
          at: AT - 67_000,
          candidate: 'stand-51d07ac4e9f2',
          changed: true,
          descriptionChanged: false,
          files: [{ kind: 'geändert', path: 'account.js', before: 'c'.repeat(64), after: 'b'.repeat(64) }],
          delta: 'Seitdem wurde account.js geändert.',
        },
      }),
      item('guide', 'Anleitung'),
    ],
  }),
];

export interface WorkspaceChange extends Omit<Partial<ReviewWorkspace>, 'release'> {
  readonly release?: Partial<ReviewRelease>;
}

export const workspace = ({ release, ...change }: WorkspaceChange = {}): ReviewWorkspace => ({
  working: { ...STATE, version: '0.44.13', designVersion: 'D34', technicalVersion: 'WIN.0.26.44.2', createdAt: AT },
  components: {
    website: { checks: { note: 'anleitung.html lädt bilder/raum.webp. Die Datei fehlt im Arbeitsstand.' } },
  },
  transaction: { txid: '' },
  history: [],
  feedback: [],
  worker: { enabled: false, configured: false, model: '', maxDailyCalls: 0, lastRun: {} },
  ...change,
  release: {
    areas: AREAS,
    approvalRevision: 'one',
    groups: [
      { id: 'design', approved: true, items: 2 },
      { id: 'product', approved: false, items: 2 },
    ],
    ready: false,
    remaining: 2,
    changed: 4,
    published: { candidate: 'stand-51d07ac4e9f2', candidateDigest: 'e'.repeat(64) },
    baseline: { checkedAt: AT, paths: 412 },
    ...release,
  },
});

/** Everything is ticked and checked. */
export const readyRelease: Partial<ReviewRelease> = {
  areas: AREAS.map((each) => ({
    ...each,
    approved: true,
    checksPassed: true,
    items: each.items.map((one) => ({ ...one, approved: true })),
  })),
  groups: [
    { id: 'design', approved: true, items: 2 },
    { id: 'product', approved: true, items: 2 },
  ],
  ready: true,
  remaining: 0,
};
