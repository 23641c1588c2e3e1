import assert from 'node:assert/strict';
import { test } from 'node:test';
import { inspect, openConsole } from '../../../../../tests/console.ts';
import { until } from '../../../../../tests/waiting.ts';
import {
  HOLDERS_PAGE,
  type LevelPlan,
  type XpAccountRow,
  type XpOverview,
} from '../../../../shared/console/points-actions.ts';
import { standingAt } from '../../../../shared/levels/levels.ts';
import { POINTS_KINDS } from '../../../../shared/levels/points.ts';

const AT = 1_787_370_480;
const holder = (username: string, points: number, role: XpAccountRow['role'] = 'user'): XpAccountRow => ({
  id: username,
  username,
  role,
  progress: standingAt(points),
  calculatedProgress: standingAt(points),
  totals: {
    points,
    communityPoints: points,
    workPoints: 0,
    legacyWorkPoints: 0,
    legacyWorkIncluded: false,
  },
  synchronized: true,
});
const MIRA = holder('mira.w', 64_120, 'owner');
const KERSTIN = holder('kerstin.vogt', 4140, 'moderator');
const overview = (target: string, users: readonly XpAccountRow[]): XpOverview => ({
  target,
  policy: { revision: 12, rules: POINTS_KINDS.map((kind) => ({ ...kind, explanation: 'Einmal je Konto' })) },
  policyActivation: { ready: true, reason: '' },
  canEdit: true,
  basis: '',
  publicFeed: {
    ready: true,
    settings: { enabled: true, revision: 2 },
    counts: { pending: 0, published: 1284, suppressed: 37 },
    retrospective: 'Jede Stufe wird einmal erzählt, auch wenn ihr Beitrag später gelöscht wird.',
    outbox: '',
  },
  learning: {
    registrationPoints: 10,
    programs: [{ title: 'Onboarding', confirmed: 4, total: 4, completed: true, completedAt: AT, points: 30 }],
  },
  reconciliation: { configured: true, job: 'one', revision: 2, state: 'held', targetVersion: '1.9.1', canRetry: true },
  users,
  moreUsers: true,
  ledger: Array.from({ length: 5 }, (_, at) => ({
    created: AT - at,
    kind: 'moderation',
    label: 'Nachweisbare Moderationsentscheidung',
    points: 20,
    status: 'credited',
    provenance: 'Protokoll',
    identity: String(at),
  })),
  moreLedger: false,
  community: [
    {
      kind: 'chat',
      label: 'Aktiv im Chat schreiben',
      count: 188,
      points: 940,
      firstAt: null,
      lastAt: AT,
      classification: 'Community',
    },
  ],
});

test('an owner weighs actions, and tells of levels that nobody heard of', async (t) => {
  const plan = {
    username: 'kerstin.vogt',
    points: 4140,
    currentLevel: 6,
    users: [{ level: 6, points: 4140, eligible: true }],
    posts: [
      { level: 1, achievement: { name: 'Seitenentdecker', group: { name: 'Grün' } }, existing: true, eligible: false },
      { level: 2, achievement: { name: 'Spurenfinder', group: { name: 'Grün' } }, existing: false, eligible: true },
    ],
    digest: 'seen',
  } satisfies LevelPlan;
  let refusal: object | undefined;
  const console = await openConsole({
    page: 'xp',
    answers: {
      'admin-xp': ({ user, offset }: { user: string; offset: number }) =>
        refusal ??
        (offset === HOLDERS_PAGE
          ? { ...overview(user, [holder('tomek', 880)]), account: KERSTIN, moreUsers: false }
          : overview(user || MIRA.id, [MIRA, KERSTIN])),
      'admin-xp-feed-plan': plan,
      'admin-xp-reconcile-plan': {
        users: [{ before: { points: 40 }, after: { points: 60, level: 1 }, delta: 20 }],
        counts: { new_idea: 1, improvement: 0 },
        founderPoints: 0,
        sources: [{ label: 'Idee', kind: 'new_idea', points: 20, sourceIds: ['a', 'b'] }],
      },
    },
  });
  t.after(console.close);
  const { page, asked } = console;
  const last = (action: string) => asked.filter(([name]) => name === action).at(-1)?.[1] as never;
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await page.waitForSelector('.weights');
  await inspect(console, 'points');
  await button('Quellen und aktuelle Vorschau ansehen').click();
  await page.getByText('Neue Idee', { exact: true }).first().waitFor();
  await button('Schließen').last().click();
  await button('kerstin.vogt').click();
  await page.getByText('Nachweise ausgewählt').waitFor();
  refusal = { ok: false, status: 503, error: 'Gerade nicht erreichbar.' };
  const questions = () => asked.filter(([name]) => name === 'admin-xp').length;
  // After a lost answer people press again, and still miss nobody in the list.
  for (const _ of ['at first', 'again']) {
    const before = questions();
    await button('Weitere Konten →').click();
    await until(() => questions() > before);
  }
  refusal = undefined;
  await button('XP-Ansicht aktualisieren').click();
  await button('tomek').waitFor();
  // On the first and the last page one of the buttons is gone, and the other one takes the focus.
  for (const [pressed, left] of [
    ['← Vorherige Konten', 'Weitere Konten →'],
    ['Weitere Konten →', '← Vorherige Konten'],
  ] as const) {
    await button(pressed).click();
    await page.locator('button:focus', { hasText: left }).waitFor();
  }
  await page.locator('summary', { hasText: 'Chronikpostings' }).click();
  await button('Fehlende Chronikpostings dieses Kontos prüfen').click();
  await button('1 Postings jetzt nachtragen').click();
  await page.waitForSelector('dialog', { state: 'detached' });
  assert.deepEqual(last('admin-xp-feed-apply'), {
    user: KERSTIN.id,
    mode: 'profile-levels',
    through: 6,
    ownRequest: false,
    digest: 'seen',
    confirmed: true,
  });

  await page.fill('[name=weight-post]', '51');
  await button('Aktionsgewichte speichern').click();
  await page.getByText('nur der einmalige Gründerbonus darf').waitFor();
  await page.fill('[name=weight-post]', '20');
  await page.fill('[name=weight-founding]', '500');
  await button('Aktionsgewichte speichern').click();
  await until(() => last('admin-xp-save') !== undefined);
  const { revision, weights } = last('admin-xp-save') as { revision: number; weights: Record<string, number> };
  assert.deepEqual(
    [revision, weights.post, weights.founding, Object.keys(weights).length],
    [12, 20, 500, POINTS_KINDS.length],
  );

  // Each part of the list begins at its top, below the page's head.
  await page.setViewportSize({ width: 1540, height: 300 });
  await button('← Vorherige Konten').click();
  const top = () => page.locator('.sheet:has(.holders)').evaluate((list) => list.getBoundingClientRect().top);
  await until(async () => Math.round(await top()) === 56);
});
