import assert from 'node:assert/strict';
import { test } from 'node:test';
import { dashboardStatus } from '../../../app/shared/console/service-health.ts';
import type { Overview } from '../../../app/shared/console/watch-actions.ts';
import type { ServerActions } from '../../../app/shared/server-actions.ts';
import { type Fetch, HttpError } from '../../../platform/network/client.ts';
import { layAccount } from '../../../tests/accounts.ts';
import { askAt, openAlone } from '../../../tests/endpoint.ts';
import { layContent } from '../../../tests/layers.ts';
import { openChat } from '../../chat/actions.ts';
import { openLayers } from '../../server-actions.ts';
import { findingsOf } from './findings.ts';
import { openMonitor } from './monitor.ts';

const page = { status: 200, headers: { 'content-type': 'text/html' }, body: new Uint8Array() };
const json = (body: object, status = 200) => ({ status, headers: {}, body: Buffer.from(JSON.stringify(body)) });

/** Answers as if all were well, but for the paths named. */
const answers =
  (wrong: Readonly<Record<string, () => ReturnType<typeof json>>> = {}): Fetch =>
  async ({ url }) => {
    const { pathname } = new URL(url);
    return wrong[pathname]?.() ?? (pathname === '/' ? page : json({ ok: true, ready: true }));
  };

async function open() {
  const server = openAlone<keyof ServerActions>(openLayers, ['Mira=owner', 'Adm=admin', 'Mod=moderator']);
  const [mira, adm, mod] = [
    await layAccount(server, 'Mira'),
    await layAccount(server, 'Adm'),
    await layAccount(server, 'Mod'),
  ];
  const [owner, admin, moderator] = [mira, adm, mod].map(({ id }) => server.accounts.signIn(id).token);
  const overview = async () => (await server.ask('admin-overview', {}, owner)) as unknown as Overview;
  return { ...server, mira, owner, admin, moderator, overview };
}

test('what a service answers decides what is said of it, and nobody claims an outage that is not proven', async (t) => {
  const server = await open();
  t.after(server.connections.close);
  const { monitor, overview, pass, ask, owner } = server;
  const timeOut = () => {
    throw new HttpError('timeout');
  };
  for (const [wrong, health, findings] of [
    [{}, 'ok', []],
    [{ '/api.php': () => json({}, 500) }, 'critical', ['tivora-chat']],
    [{ '/api.php': timeOut }, 'attention', ['tivora-chat']],
    [
      { '/auth.php': () => json({}, 403), '/layers.php': () => json({ ok: false }) },
      'attention',
      ['tivora-accounts', 'tivora-layer'],
    ],
  ] as const) {
    pass(60_000);
    await monitor.look(answers(wrong));
    const report = await overview();
    const now = report.monitor.checkedAt ?? 0;
    const named = report.incidentDetails.map(({ service }) => service).filter(Boolean);
    assert.deepEqual([dashboardStatus(report, now).health, named], [health, findings], JSON.stringify(wrong));
    const pages = (await ask('admin-nav-health', {}, owner)).pages as Record<string, { health: string }>;
    assert.deepEqual([pages.overview?.health, pages.system?.health], [health, health]);
  }
  // Old measurements say nothing about now.
  pass(200_000);
  assert.deepEqual(
    (await overview()).incidentDetails.map(({ id }) => id).filter((id) => id !== 'free-space'),
    ['monitor-freshness'],
  );
});

test('the day outlives a restart, and has no points where nobody measured', async () => {
  const server = await open();
  const { monitor, pass } = server;
  await monitor.look(answers());
  pass(60_000);
  const broken = answers({ '/api.php': () => json({}, 500) });
  await Promise.all([monitor.look(broken), monitor.look(answers())]);
  pass(60 * 60_000);
  await monitor.look(answers());
  const history = monitor.history();
  assert.deepEqual(
    history.map(({ failed }) => failed),
    [1, 0],
  );
  assert.equal((history[1]?.at ?? 0) - (history[0]?.at ?? 0), 3600);
  assert.deepEqual(openMonitor(server).history(), history);
  pass(23 * 60 * 60_000);
  await monitor.look(answers());
  assert.equal(monitor.history().length, 2);
  server.connections.close();
});

test('each role gets what it may see, and counts are true', async (t) => {
  const server = await open();
  t.after(server.connections.close);
  const { ask, owner, admin, moderator, mira, overview, pass } = server;
  const post = layContent(server, mira, 'https://shop.example/', { title: 'Schuhe' });
  const rate = (token: string | undefined, values: object) =>
    ask('rating-set', { kind: 'content', target: post, anonymous: false, values }, token);
  for (const token of [admin, moderator]) await rate(token, { clear: 4, respectful: 5 });
  await rate(moderator, {});
  const chat = askAt<'hello'>(openChat(server));
  const plugins = [{ instance: 'b', version: '0.38.16', platform: 'chromium' }];
  for (const instance of ['a', 'a', 'c']) {
    await chat('hello', { client: { instance, version: '1.2.3', platform: 'win32' }, plugins });
  }
  server.unexpected.note(new TypeError('Mein Passwort ist 1234'), '/layers.php');
  const report = await overview();
  assert.partialDeepStrictEqual(report.counts, { users: 3, layers: 1, posts: 1, videos: 0, ratings: 1 });
  assert.deepEqual(report.apps, {
    total: 2,
    versions: [{ platform: 'PC-App · Windows', label: '1.2.3', count: 2 }],
    plugins: [{ version: '0.38.16', platform: 'chromium', count: 1 }],
  });
  const [[where, what] = []] = Object.entries(report.phpErrors);
  assert.equal(where, 'layers.php · TypeError');
  assert.match(what ?? '', /^Unerwarteter Fehler · 1 in 24 Stunden · zuletzt 04\.05\.2026, 14:00:00$/);
  await layAccount(server, 'Jonas');
  assert.equal((await overview()).counts.users, 3, 'counted for each who asks');
  assert.partialDeepStrictEqual(await ask('admin-overview', { refresh: true }, owner), { counts: { users: 4 } });
  pass(20_001);
  const seen = await ask('admin-overview', {}, moderator);
  assert.partialDeepStrictEqual(seen, { counts: { Konten: 4, Beiträge: 1 } });
  assert.ok(!('apps' in seen || 'history' in seen || 'databaseBytes' in seen));
  for (const [token, pages] of [
    [owner, ['overview', 'system', 'usage', 'console']],
    [admin, ['overview', 'system', 'usage']],
    [moderator, ['overview']],
  ] as const) {
    const status = (await ask('admin-status', {}, token)) as unknown as { pages: string[] };
    assert.deepEqual(
      status.pages.filter((page) => ['overview', 'system', 'usage', 'console'].includes(page)),
      pages,
    );
  }
  assert.equal((await ask('admin-console', { command: 'pwd', confirmed: true }, owner)).status, 403);
});

test('small groups of people leave the server without a number', async (t) => {
  const server = await open();
  t.after(server.connections.close);
  const { database, ask, admin } = server;
  for (const row of [
    ['2026-05', 'age', 'under18', 4, 0],
    ['2026-05', 'age', '18-29', 5, 0],
    ['2025-06', 'web', 'layer', 2, 90],
    ['2025-05', 'web', 'layer', 2, 90],
  ]) {
    database.prepare('INSERT INTO usage_sums VALUES (?, ?, ?, ?, ?)').run(...row);
  }
  const { items } = await ask('admin-usage', {}, admin);
  assert.deepEqual(items, [
    { month: '05.2026', dimension: 'age', bucket: '18–29', suppressed: false, samples: 5, seconds: null },
    { month: '05.2026', dimension: 'age', bucket: 'under18', suppressed: true, samples: null, seconds: null },
    { month: '06.2025', dimension: 'web', bucket: 'layer', suppressed: false, samples: 2, seconds: 90 },
  ]);
});

test('a disk that gets full is told before nothing can be stored any more', () => {
  const monitor = { services: {}, checkedAt: 1000, slowMs: 3000, staleAfterSeconds: 180 };
  const found = [undefined, 10.1, 10, 5.1, 5].map((free) =>
    findingsOf(monitor, free, 1000).map(({ severity }) => severity),
  );
  assert.deepEqual(found, [[], [], ['warning'], ['warning'], ['critical']]);
});
