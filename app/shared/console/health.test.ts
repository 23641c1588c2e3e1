import assert from 'node:assert/strict';
import { test } from 'node:test';
import { agentHealth, projectStatus, quotaStatus } from './agent-status.ts';
import { displaySettings } from './display-settings.ts';
import { bytes, secondsOf, toTheMinute, toTheSecond } from './formats.ts';
import { navigationHealth } from './navigation-health.ts';
import { serverClock } from './present.ts';
import { connections, dashboardStatus, incidents, summary, worst } from './service-health.ts';
import { databaseState, serviceState } from './service-state.ts';

const NOW = 1_800_000_000;
const monitor = { checkedAt: NOW - 10 };

test('only a fresh probe with a confirmed outcome says that a service is fine, or down', () => {
  const cases: readonly (readonly [probe: object, health: string, summary: string, report?: object])[] = [
    [{ ok: true, status: 401 }, 'ok', 'Erfolgreiche Dienstprobe'],
    [{ ok: true, ms: 3000 }, 'ok', 'Erfolgreiche Dienstprobe'],
    [{ ok: true, ms: 3001 }, 'attention', 'Langsame Dienstprobe'],
    [{ ok: true, ms: 100, state: 'slow' }, 'attention', 'Langsame Dienstprobe'],
    [{ ok: false, status: 403 }, 'attention', 'Anmeldung oder Probe prüfen'],
    [{ ok: false, status: 503, errorKind: 'Timeout' }, 'attention', 'Probe nicht rechtzeitig bestätigt'],
    [{ ok: false, message: 'timed out' }, 'attention', 'Probe nicht rechtzeitig bestätigt'],
    [{ ok: false, status: 500, curlError: '28' }, 'critical', 'Dienstprobe fehlgeschlagen'],
    [{ status: 429 }, 'attention', 'Anfragelimit der Probe'],
    [{ ok: false, status: 500 }, 'critical', 'Dienstprobe fehlgeschlagen'],
    [{ reachable: false, ok: true, severity: 'critical', state: 'error' }, 'critical', 'Dienstprobe fehlgeschlagen'],
    [{ ok: false }, 'attention', 'Verbindung nicht bestätigt'],
    [{}, 'attention', 'Kein aktueller Prüfnachweis'],
    [{ ok: true, at: NOW - 180 }, 'ok', 'Erfolgreiche Dienstprobe'],
    [{ ok: true, at: (NOW - 180) * 1000 }, 'ok', 'Erfolgreiche Dienstprobe'],
    [{ ok: true, at: NOW - 181 }, 'attention', 'Monitorstand ist veraltet'],
    [{ ok: true, at: NOW + 10 }, 'ok', 'Erfolgreiche Dienstprobe'],
    [{ ok: false, status: 500, at: NOW + 11 }, 'attention', 'Monitorstand ist veraltet'],
    // The first time that stands there counts, even when nobody can read it.
    [{ ok: true, checkedAt: 'gestern', at: NOW }, 'attention', 'Messzeit nicht bestätigt'],
    [{ ok: true }, 'attention', 'Monitorstand ist veraltet', { monitor: { ...monitor, fresh: false } }],
    [{ ok: true, at: NOW - 600 }, 'ok', 'Erfolgreiche Dienstprobe', { monitor: { staleAfterSeconds: 600 } }],
  ];
  for (const [probe, health, words, report = { monitor }] of cases) {
    const state = serviceState(probe, report, NOW);
    assert.deepEqual([state.health, state.summary], [health, words], JSON.stringify(probe));
  }
  const told = serviceState(
    { ok: false, status: 502, message: 'Bad Gateway', action: 'Neu starten' },
    { monitor },
    NOW,
  );
  assert.match(told.cause, /HTTP 502\. .* Gemeldeter Befund: Bad Gateway$/);
  assert.equal(told.next, 'Neu starten');
  for (const [databaseMs, health] of [
    [200, 'ok'],
    [201, 'attention'],
    ['38', 'attention'],
  ] as const) {
    assert.equal(databaseState({ serverTime: NOW, databaseMs }, NOW).health, health);
  }
});

test('a reader’s clock that is wrong makes nothing old, and a slow line doesn’t make it wrong', () => {
  let own = NOW - 300;
  const { now, asking } = serverClock(() => own);
  const cases = [
    // Seconds that the answer takes; the server's time in it; what time it is then.
    [1, NOW, NOW],
    [60, NOW + 10, NOW + 60],
    [1, undefined, NOW + 61],
  ] as const;
  for (const [took, time, expected] of cases) {
    const told = asking();
    own += took;
    told(time);
    assert.ok(Math.abs(now() - expected) <= 1, `${now() - NOW}`);
  }
});

test('all services together: what depends on what, each incident once, and one sentence', () => {
  const services = {
    'tivora-home': { ok: true },
    'tivora-chat': { ok: false, status: 500, label: 'Chats' },
    'tivora-layer': { ok: false, errorKind: 'timeout' },
  };
  const report = { monitor, services, serverTime: NOW, databaseMs: 38 };
  assert.deepEqual(
    connections(report, NOW).map(({ id, health }) => [id, health]),
    [
      ['clients-api', 'attention'],
      ['websites-api', 'attention'],
      ['api-chat', 'critical'],
      ['api-community', 'attention'],
      ['api-storage', 'ok'],
    ],
  );
  const found = (issues: unknown, given = report) =>
    incidents({ ...given, issues }, NOW).map(({ id, service, health, title }) => [id, service, health, title]);
  assert.deepEqual(found([]), [
    ['service-tivora-chat', 'tivora-chat', 'critical', 'Chats'],
    ['service-tivora-layer', 'tivora-layer', 'attention', 'Second Layer'],
  ]);
  // A finding names its service by its id, and can't be worse than that service.
  const list = [
    'tivora-chat-down',
    { id: 'a', service: 'tivora-layer', severity: 'critical' },
    { id: 'a', title: 'Doppelt' },
  ];
  assert.deepEqual(found(list), [
    ['tivora-chat-down', 'tivora-chat', 'critical', 'Chats'],
    ['a', 'tivora-layer', 'attention', 'Second Layer'],
  ]);
  assert.deepEqual(
    found({ disk: 'Fast voll', home: { service: 'tivora-home' } }, { ...report, services: {} as never }),
    [
      ['disk', undefined, 'attention', 'Monitorbefund · disk'],
      ['home', 'tivora-home', 'attention', 'Tivora-Webseite'],
    ],
  );
  assert.equal(found([], { ...report, monitor: { checkedAt: NOW - 999 } }).at(-1)?.[0], 'monitor-freshness');
  assert.equal(worst([{ health: 'ok', summary: 'Gut' }]).summary, 'Frische Prüfungen erfolgreich');
  assert.equal(summary({ monitor }, NOW).text, 'Keine Dienstmessung bestätigt');
  assert.deepEqual(dashboardStatus(report, NOW).text, 'Bestätigter kritischer Befund · Details prüfen');
});

test('an entry of the navigation shows the worst that is still true', () => {
  const health = navigationHealth(['users', 'mail'], () => NOW);
  const read = () => [health.read('users').health, health.read('users').message];
  assert.deepEqual(read(), ['unknown', 'Noch kein Prüfstand gemeldet']);
  health.record('users', { health: 'critical', at: NOW - 200 });
  assert.deepEqual(read(), [
    'unknown',
    'Letzter Prüfstand nicht mehr aktuell bestätigt; kein aktueller Fehlernachweis.',
  ]);
  health.record('users', { health: 'ok', at: NOW - 10 }, 'summary');
  assert.deepEqual(read(), ['ok', 'Aktueller Prüfstand bestätigt']);
  health.record('users', { health: 'critical', checkedAt: NOW - 100, message: 'x'.repeat(500) }, 'operation');
  assert.deepEqual(read(), ['critical', 'x'.repeat(300)]);
  health.record('users', { health: 'warning', at: NOW }, 'operation');
  assert.equal(read()[0], 'ok');
  // The server counts what waits; the page only draws it, and looks the same before and after somebody opens it.
  health.record('users', { health: 'attention', at: NOW });
  assert.equal(read()[0], 'ok');
  health.record('users', { health: 'critical', at: NOW });
  assert.equal(read()[0], 'critical');
  health.summary({ pages: { mail: { health: 'attention', at: NOW }, xp: { health: 'critical', at: NOW } } });
  assert.deepEqual([health.read('mail').health, health.read('xp').health], ['attention', 'unknown']);
  health.allowed(['users']);
  health.allowed(['users', 'mail']);
  assert.equal(health.read('mail').message, 'Noch kein Prüfstand gemeldet');
});

test('what the server says of times, amounts and its own pace is bounded', () => {
  const paces = [1000, 120_000, '7000', 4999.5, undefined, null, '', 'bald'].map(
    (pollMs) => displaySettings({ pollMs }).pollMs,
  );
  assert.deepEqual(paces, [3000, 60_000, 7000, 5000, 5000, 3000, 3000, 5000]);
  assert.deepEqual(displaySettings(), { pollMs: 5000, requestTimeoutMs: 15_000 });
  assert.deepEqual([1023, 1024, 1_572_864, 0, null].map(bytes), ['1023 B', '1.0 KiB', '1.50 MiB', '0 B', '—']);
  assert.deepEqual([0, null, '', 'nie'].map(toTheMinute), ['—', '—', '—', '—']);
  const early = new Date(2027, 0, 8, 9, 5, 7).getTime();
  assert.deepEqual([toTheMinute(early), toTheSecond(early)], ['08.01.2027, 09:05', '08.01.2027, 09:05:07']);
  assert.deepEqual(
    [NOW, NOW * 1000, String(NOW), new Date(NOW * 1000).toISOString()].map(secondsOf),
    Array(4).fill(NOW),
  );
});

test('what the coding agent reported holds only for a while', () => {
  const ssh = { fresh: true, checkedAt: NOW - 100, staleAfterSeconds: 60 };
  assert.equal(projectStatus({ ssh }, NOW).ssh.label, 'SSH-Verbindung aktuell nicht bestätigt');
  assert.equal(projectStatus({ ssh: { ...ssh, staleAfterSeconds: 0 } }, NOW).ssh.connected, true);
  const cut = { ssh: { ...ssh, checkedAt: NOW }, snapshot: { ssh: { checkedAt: String(NOW), connected: false } } };
  assert.equal(projectStatus(cut, NOW).ssh.health, 'critical');
  const { work } = projectStatus({ fresh: true, snapshot: { state: 'error', updatedAt: NOW - 901 } }, NOW);
  assert.deepEqual(
    [work.health, work.label],
    ['unknown', 'Letzter gemeldeter Status: Arbeitsauftrag meldet einen Fehler'],
  );
  assert.deepEqual([agentHealth('ready', false), agentHealth('toString', true)], ['ok', 'unknown']);
  const quota = (at: number) => quotaStatus({ at, windows: [{ usedPercent: 95 }, { usedPercent: 'viel' }] }, NOW);
  assert.deepEqual(quota(NOW - 300), { at: NOW - 300, fresh: true, health: 'attention', minimumRemaining: 5 });
  assert.deepEqual([quota(NOW + 20).at, quota(NOW + 20).health], [null, 'unknown']);
});
