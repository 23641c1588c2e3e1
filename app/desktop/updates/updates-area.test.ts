import assert from 'node:assert/strict';
import { test } from 'node:test';
import { settled } from '../../../tests/waiting.ts';
import { releaseInfo } from '../../shared/updates/release-info.ts';
import { nativeTranslator } from '../startup/native-ui-language.ts';
import type { DownloadStatus } from './download.ts';
import { LastingError } from './download-file.ts';
import { HandoffError } from './handoff.ts';
import { FeedAway, type UpdateItem } from './release-feed.ts';
import { createUpdates, type UpdatesParts } from './updates-area.ts';

const release = (number: number): UpdateItem => ({
  schema: 1,
  platform: 'win32',
  arch: 'x64',
  version: `1.9.${number}`,
  build: releaseInfo.build + number,
  size: 1_000_000,
  sha256: 'ab'.repeat(32),
  url: `https://www.ostrilo.example/Tivora-Setup-1.9.${number}.exe`,
});

/** Time passes second by second, and everything due has run before the next. */
function createClock() {
  let time = 1_800_000_000_000;
  const pendingTimers = new Set<{ at: number; every?: number; run: () => void }>();
  const add = (entry: { at: number; every?: number; run: () => void }) => {
    pendingTimers.add(entry);
    return () => void pendingTimers.delete(entry);
  };
  return {
    now: () => time,
    after: (milliseconds: number, run: () => void) => add({ at: time + milliseconds, run }),
    every: (milliseconds: number, run: () => void) => add({ at: time + milliseconds, every: milliseconds, run }),
    async pass(seconds: number) {
      for (let second = 0; second < seconds; second++) {
        time += 1000;
        for (const entry of [...pendingTimers].filter(({ at }) => at <= time)) {
          if (entry.every) entry.at = time + entry.every;
          else pendingTimers.delete(entry);
          entry.run();
        }
        for (let turn = 0; turn < 8; turn++) await settled();
      }
    },
    /** The computer's lid is shut for so long. */
    sleep(seconds: number) {
      time += seconds * 1000;
    },
    /** Somebody sets the clock, and no timer notices. */
    set(seconds: number) {
      time += seconds * 1000;
      for (const entry of pendingTimers) entry.at += seconds * 1000;
    },
  };
}

function openUpdates(change: Partial<UpdatesParts> = {}) {
  const clock = createClock();
  const done: string[] = [];
  const world = {
    /** What the feed names, one after another; the last one stays. */
    feed: [release(1)] as (UpdateItem | undefined)[],
    online: true,
    failsWith: undefined as Error | undefined,
    pushes: 0,
    logged: 0,
  };
  const { config = {} } = change;
  const updates = createUpdates({
    preview: false,
    installed: true,
    updatesItself: true,
    updateFailed: false,
    async check() {
      if (!world.online) throw new FeedAway('Update-Server ist momentan nicht erreichbar.');
      return world.feed.length > 1 ? world.feed.shift() : world.feed[0];
    },
    async download({ version }, onStatus) {
      if (onStatus) done.push(`load ${version}`);
      return `/updates/${version}.exe`;
    },
    notify: () => {},
    mayRestart: async () => true,
    async prepareWindows() {
      done.push('hold windows');
      return () => done.push('free windows');
    },
    async launchInstaller(installer, { restartExecutable, onStatus }) {
      onStatus({ phase: 'start-native-worker' });
      if (world.failsWith) throw world.failsWith;
      done.push(`hand over ${installer} for ${restartExecutable}`);
      return { receipt: '', worker: 'native-v1' };
    },
    restartExecutable: 'Tivora.exe',
    close: () => done.push(`end, expecting ${config.updateFailure?.build}`),
    onResume: () => () => {},
    clock,
    log: () => void world.logged++,
    t: nativeTranslator(() => 'de'),
    isQuitting: () => done.some((what) => what.startsWith('end')),
    save: () => {},
    push: () => void world.pushes++,
    ...change,
    config,
  });
  updates.start();
  return {
    ...clock,
    world,
    config,
    /** What the app has done since this was last asked. */
    done: () => done.splice(0),
    state: () => updates.state().update,
    ask: (name: keyof typeof updates.requests, value?: 'recording') =>
      updates.requests[name].run(value as undefined, 'main'),
  };
}
const installs = (number: number) => [
  'hold windows',
  `hand over /updates/1.9.${number}.exe for Tivora.exe`,
  `end, expecting ${release(number).build}`,
];

test('a new version loads by itself, and installs after two minutes’ notice', async () => {
  const app = openUpdates();
  await app.pass(6);
  assert.deepEqual(app.done(), ['load 1.9.1']);
  const { status, restartAt = 0, availableVersion, canInstall, downloaded } = app.state();
  assert.deepEqual([status, availableVersion, canInstall, downloaded], ['ready', 'WIN.1.26.9.1', true, true]);
  await app.pass((restartAt - app.now()) / 1000 - 1);
  assert.deepEqual(app.done(), []);
  await app.pass(1);
  assert.deepEqual(app.done(), installs(1));
});

test('after a sleep, or with another time, the two minutes begin anew', async () => {
  for (const jump of ['sleep', 'set'] as const) {
    const app = openUpdates();
    await app.pass(6);
    app[jump](jump === 'sleep' ? 8 * 3600 : -3600);
    await app.pass(119);
    assert.deepEqual([app.state().status, app.done()], ['ready', ['load 1.9.1']], jump);
    await app.pass(3);
    assert.deepEqual(app.done(), installs(1), jump);
  }
});

test('"Später" holds for this run, and what is asked for later still installs', async () => {
  const app = openUpdates();
  await app.pass(6);
  app.ask('defer-restart');
  await app.pass(100);
  const { status, message } = app.state();
  const { pushes, logged } = app.world;
  const seen = new Set<string>();
  for (let minute = 0; minute < 10; minute++) {
    await app.pass(60);
    seen.add(app.state().message);
  }
  assert.deepEqual([status, [...seen], app.done()], ['deferred', [message], ['load 1.9.1']]);
  assert.ok(app.world.pushes - pushes <= 11, 'one for each check');
  assert.equal(app.world.logged, logged, 'weeks of the same leave room for what happened before');
  assert.deepEqual(await app.ask('install-update'), { ok: true });
  assert.deepEqual(app.done(), installs(1));
});

test('"Später" in the very last moment still holds', async () => {
  let presses = false;
  const app = openUpdates({
    async check() {
      // The banner goes a moment after the clock has run out.
      if (presses) app.ask('defer-restart');
      return release(1);
    },
  });
  await app.pass(6);
  presses = true;
  await app.pass(124);
  presses = false;
  assert.deepEqual([app.state().status, app.done()], ['deferred', ['load 1.9.1']]);
  await app.pass(600);
  assert.deepEqual([app.state().status, app.done()], ['deferred', []]);
  assert.deepEqual(await app.ask('install-update'), { ok: true });
  assert.deepEqual(app.done(), installs(1));
});

test('a hand-over that fails frees all windows, says why, and comes again only when asked for', async () => {
  const app = openUpdates();
  app.world.failsWith = new HandoffError('', { code: 'UPDATE_NATIVE_TIMEOUT', phase: 'wait-worker' });
  await app.pass(130);
  assert.deepEqual(app.done(), ['load 1.9.1', 'hold windows', 'free windows']);
  const failure = app.state();
  assert.match(failure.message, /„Windows-Bestätigung abwarten“ .* \(UPDATE_NATIVE_TIMEOUT\)$/);
  const stored = { build: release(1).build, code: 'UPDATE_NATIVE_TIMEOUT', failedPhase: 'wait-worker' };
  assert.deepEqual([failure.phase, failure.canInstall, app.config.updateFailure], ['handoff-failed', true, stored]);
  await app.pass(600);
  assert.deepEqual([app.state(), app.done()], [failure, []]);

  // A failure that was put off stays away until somebody wants to know.
  app.ask('defer-restart');
  await app.pass(100);
  assert.equal(app.state().status, 'deferred');
  await app.ask('find-update');
  assert.equal(app.state().message, failure.message);
  // The next start knows the failure, too.
  const next = openUpdates({ config: { updateFailure: stored } });
  await next.pass(300);
  assert.deepEqual([next.state().phase, next.state().code, next.done()], ['handoff-failed', stored.code, []]);
  assert.deepEqual(await next.ask('install-update'), { ok: true });
  assert.deepEqual(next.done(), ['load 1.9.1', ...installs(1)]);
  // Any other failure has the general name.
  app.world.failsWith = Object.assign(new Error(), { code: 'ENOSPC', phase: 'Step 7' });
  await app.ask('install-update');
  assert.deepEqual([app.state().code, app.state().failedPhase], ['UPDATE_PREPARATION_FAILED', 'prepare-restart']);
});

test('an installer that failed unseen is not started again by the old version', async () => {
  const before = openUpdates();
  await before.pass(130);
  const { updateFailure } = before.config;
  const again = openUpdates({ config: { ...(updateFailure && { updateFailure }) } });
  await again.pass(600);
  assert.deepEqual([again.state().phase, again.done()], ['handoff-failed', []]);
  // An app that the worker has opened again tells of it in its own words.
  const reopened = openUpdates({ config: { ...(updateFailure && { updateFailure }) }, updateFailed: true });
  await reopened.pass(600);
  assert.match(reopened.state().message, /^Die vorherige Update-Übergabe wurde sicher abgebrochen/);
  assert.deepEqual([reopened.state().status, reopened.done()], ['available', []]);
  // In the new version, the failure is over.
  const config = { updateFailure: { build: releaseInfo.build, code: '', failedPhase: '' } };
  openUpdates({ config });
  assert.deepEqual(config, {});
});

test('what is half written in the Control Room holds the restart up, and whoever asks for it hears why', async () => {
  let written = true;
  const app = openUpdates({ mayRestart: async () => !written });
  await app.pass(600);
  assert.deepEqual([app.state().status, app.done()], ['deferred', ['load 1.9.1']]);
  assert.match(JSON.stringify(await app.ask('install-update')), /Im Control Room steht noch/);
  written = false;
  assert.deepEqual(await app.ask('install-update'), { ok: true });
  assert.deepEqual(app.done(), installs(1));

  // Half a form in a website counts only where nobody has chosen the moment.
  const website = openUpdates({ mayRestart: async (unasked) => !unasked });
  await website.pass(600);
  assert.deepEqual([website.state().status, website.done()], ['deferred', ['load 1.9.1']]);
  assert.deepEqual(await website.ask('install-update'), { ok: true });

  const unsaved = openUpdates({ prepareWindows: async () => undefined });
  await unsaved.pass(600);
  assert.deepEqual([unsaved.state().status, unsaved.config, unsaved.done()], ['deferred', {}, ['load 1.9.1']]);
  const refused = { ok: false, error: 'Ein Entwurf konnte nicht gesichert werden.' } as const;
  assert.deepEqual(await unsaved.ask('install-update'), refused);

  const slow = openUpdates({
    updateFailed: true,
    mayRestart: async () => !written,
    async download({ version }) {
      written = true;
      return `/updates/${version}.exe`;
    },
  });
  await slow.pass(6);
  assert.match(JSON.stringify(await slow.ask('install-update')), /Im Control Room steht noch/, 'while it loaded');
});

test('what the app puts off itself comes again after an hour, and "Später" holds all the same', async () => {
  for (const [pressed, expected] of [
    [false, ['load 1.9.1', ...installs(1)]],
    [true, []],
  ] as const) {
    let isUploading = true;
    const app = openUpdates({ mayRestart: async () => !isUploading });
    await app.pass(130);
    assert.deepEqual(app.done(), ['load 1.9.1']);
    assert.match(app.state().message, /^Ein Neustart hätte gerade etwas unterbrochen/);
    isUploading = false;
    if (pressed) app.ask('defer-restart');
    await app.pass(3300);
    assert.deepEqual([app.state().status, app.done()], ['deferred', []]);
    await app.pass(600);
    assert.deepEqual(app.done(), expected);
  }
  // A recording is no wish to wait for the next start, and takes nothing from one.
  const app = openUpdates();
  await app.pass(6);
  app.ask('defer-restart', 'recording');
  await app.pass(3900);
  assert.deepEqual(app.done(), ['load 1.9.1', 'load 1.9.1', ...installs(1)]);
});

test('an installation that the app’s own end cuts off is no failed one', async () => {
  let ends = false;
  const moments: Partial<UpdatesParts>[] = [
    {
      async download() {
        ends = true;
        throw new Error('aborted');
      },
    },
    {
      async prepareWindows() {
        ends = true;
        return () => {};
      },
    },
  ];
  for (const moment of moments) {
    ends = false;
    const app = openUpdates({ updateFailed: true, isQuitting: () => ends, ...moment });
    await app.pass(6);
    assert.equal((await app.ask('install-update')).ok, false);
    assert.deepEqual([app.config, app.done().filter((what) => what.startsWith('hand over'))], [{}, []]);
  }
});

test('only what two checks in a row name is installed', async () => {
  const [b, c, d, e] = [release(1), release(2), release(3), release(4)];
  const cases: [feed: (UpdateItem | undefined)[], done: string[], reply: object][] = [
    [[b, c, c], ['load 1.9.2', ...installs(2)], { ok: true }],
    [[b, c, d, e, b, c], ['load 1.9.3', 'load 1.9.1'], { ok: false }],
    [[undefined], [], { ok: true, current: true }],
  ];
  for (const [feed, done, reply] of cases) {
    const app = openUpdates();
    await app.pass(6);
    app.done();
    app.world.feed = [...feed];
    assert.partialDeepStrictEqual(await app.ask('install-update'), reply);
    assert.deepEqual(app.done(), done);
  }
});

test('whoever is busy is left alone', async () => {
  let go = (_: string) => {};
  let report = (_: DownloadStatus) => {};
  const app = openUpdates({
    download: (_, onStatus) =>
      new Promise((done) => {
        go = done;
        report = onStatus ?? report;
      }),
  });
  assert.equal((await app.ask('install-update')).ok, false, 'nothing is known');
  await app.pass(6);
  assert.equal(app.state().status, 'downloading');
  const wait = { ok: false, error: 'Bitte die laufende Prüfung oder den Download abwarten.' };
  assert.deepEqual([await app.ask('find-update'), await app.ask('install-update')], [{ ok: true }, wait]);
  const { pushes } = app.world;
  for (let done = 0; done < 1000; done++) {
    report({ phase: 'downloading', bytesDone: done, bytesTotal: 1000, percent: Math.floor(done / 10) });
  }
  assert.equal(app.world.pushes - pushes, 1, 'a thousand parts in a moment');
  await app.pass(9);
  const { waitingSeconds, percent } = app.state();
  assert.deepEqual([waitingSeconds, percent], [9, 99]);
  go('/updates/1.9.1.exe');
  await app.pass(1);
  assert.equal(app.state().status, 'ready');
});

test('an installer that isn’t what its feed promised is asked for less and less often', async () => {
  const tries: number[] = [];
  const app = openUpdates({
    download() {
      tries.push(app.now());
      return Promise.reject(
        new LastingError('installer', 'Die Update-Prüfsumme stimmt nicht. Die Datei wird nicht ausgeführt.'),
      );
    },
  });
  await app.pass(3 * 3600);
  assert.deepEqual(
    tries.slice(1).map((time, index) => Math.floor((time - (tries[index] ?? 0)) / 600_000)),
    [1, 2, 4, 8],
  );
  // Another installer is loaded at once.
  app.world.feed = [{ ...release(2), sha256: 'cd'.repeat(32) }];
  await app.pass(100);
  assert.equal(tries.length, 6);
});

test('a failed check keeps what is known; a checkout has nothing to install', async () => {
  const checkout = openUpdates({ updatesItself: false, installed: false });
  await checkout.ask('find-update');
  await checkout.pass(300);
  const { status, canInstall } = checkout.state();
  assert.deepEqual([status, canInstall, checkout.done()], ['available', false, []]);
  checkout.world.online = false;
  assert.equal((await checkout.ask('find-update')).ok, false);
  assert.deepEqual([checkout.state().status, checkout.state().availableVersion], ['error', 'WIN.1.26.9.1']);
  checkout.world.online = true;
  checkout.world.feed = [undefined];
  await checkout.ask('find-update');
  assert.deepEqual([checkout.state().status, checkout.state().availableVersion], ['current', undefined]);
  const preview = openUpdates({ preview: true });
  assert.deepEqual(await preview.ask('find-update'), { ok: true, preview: true });
  assert.equal(preview.state().status, 'idle');
});

test('somebody who installs on a full disk hears it, and nothing speaks against the update once there is room', async () => {
  const reason = 'Für das Update ist zu wenig Speicherplatz frei. Sobald genug Platz ist, lädt Tivora es von selbst.';
  let full = true;
  const app = openUpdates({
    async download({ version }) {
      if (full) throw new LastingError('folder', reason);
      return `/updates/${version}.exe`;
    },
  });
  await app.pass(6);
  assert.deepEqual(await app.ask('install-update'), { ok: false, error: reason });
  assert.deepEqual([app.state().message, app.config], [reason, {}]);
  full = false;
  await app.pass(100);
  assert.equal(app.state().status, 'ready');
});

test('an update whose time comes while the network is away waits for it', async () => {
  const app = openUpdates();
  await app.pass(6);
  app.world.online = false;
  await app.pass(600);
  assert.deepEqual([app.state().phase, app.config, app.done()], [undefined, {}, ['load 1.9.1']]);
  const away = { ok: false, error: 'Update-Server ist momentan nicht erreichbar.' };
  assert.deepEqual([await app.ask('install-update'), app.config], [away, {}], 'nor does a press speak against it');
  app.world.online = true;
  await app.pass(230);
  assert.deepEqual(app.done(), ['load 1.9.1', ...installs(1)]);
});

test('a newer update that comes in the last moment, and breaks off, loads again by itself', async () => {
  const breaks = [false, true];
  const app = openUpdates({
    async download({ version }, onStatus) {
      if (onStatus && breaks.shift()) throw new Error('interrupted');
      return `/updates/${version}.exe`;
    },
  });
  await app.pass(6);
  app.world.feed = [release(2)];
  await app.pass(124);
  assert.deepEqual([app.state().phase, app.config, breaks], [undefined, {}, []]);
  await app.pass(230);
  assert.deepEqual(app.done(), installs(2));
});
