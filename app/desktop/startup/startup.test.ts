import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { test } from 'node:test';
import type { Timers } from '../../../platform/time/timers.ts';
import { temporary } from '../../../tests/temporary.ts';
import { settled } from '../../../tests/waiting.ts';
import { LOCAL_RELAY, OFFICIAL_CHAT } from '../../shared/build-settings.ts';
import { UserError } from '../../shared/user-error.ts';
import { applyDeployment } from '../settings/deployment.ts';
import { failureReason } from './failure-reason.ts';
import { createLinks } from './links.ts';
import { nativeTranslator } from './native-ui-language.ts';
import { createReadiness } from './readiness.ts';
import { createShutdown } from './shutdown.ts';

test('links wait for the page, at most 32, and arrive in their order', () => {
  let ready = false;
  const opened: unknown[] = [];
  const links = createLinks({
    isReady: () => ready,
    openNotification: (target) => opened.push(target),
    openShared: () => false,
    hasTurned: () => false,
  });
  const link = (index: number) => `tivora://notify/?type=${index % 2 ? 'updates' : 'global'}`;
  assert.equal(links.activate('https://shop.example/'), false);
  for (let each = 0; each < 40; each++) assert.equal(links.activate(link(each)), true);
  assert.deepEqual(opened, []);
  ready = true;
  links.replay();
  assert.equal(opened.length, 32);
  assert.notDeepEqual(opened[0], opened[1]);
  links.replay();
  assert.equal(opened.length, 32);
});

test('a page that never comes up is noticed after 45 seconds, once', () => {
  const pendingTimers: { due: number; run: () => void }[] = [];
  let now = 0;
  const clock = {
    after(milliseconds: number, run: () => void) {
      const timer = { due: now + milliseconds, run };
      pendingTimers.push(timer);
      return () => void pendingTimers.splice(pendingTimers.indexOf(timer), 1);
    },
    every: () => () => {},
  };
  const pass = (milliseconds: number) => {
    now += milliseconds;
    for (const timer of [...pendingTimers]) if (timer.due <= now) timer.run();
  };
  let recoveries = 0;
  const readiness = createReadiness({ isQuitting: () => false, recover: async () => void recoveries++ }, clock);
  readiness.reset();
  pass(44_999);
  readiness.confirm();
  pass(60_000);
  assert.deepEqual([readiness.ready, recoveries], [true, 0]);
  readiness.reset();
  readiness.suspend();
  pass(60_000);
  assert.deepEqual([readiness.ready, recoveries], [false, 0], 'a browser that comes up late is no page that hangs');
  readiness.reset();
  pass(45_000);
  readiness.recover();
  assert.equal(recoveries, 1);
});

test('whoever can’t open their own profile since a start with sudo gets it back', {
  skip: process.platform === 'win32',
}, () => {
  const path = join(temporary(), 'settings.json');
  const cause = Object.assign(new Error(), { code: 'EACCES', syscall: 'open', path });
  const error = new UserError('Einstellungen sind beschädigt.', { cause });
  const t = nativeTranslator(() => 'de');
  const owner = statSync(dirname(path)).uid;
  const reason = failureReason(error, "/home/b/Mira's files/Tivora", t, { uid: owner + 1, gid: 7 });
  const command = reason.slice(reason.indexOf('sudo chown'));
  const { stdout } = spawnSync('sh', ['-c', `sudo() { printf '%s|' "$@"; }; ${command}`], { encoding: 'utf8' });
  assert.equal(stdout, `chown|-R|${owner + 1}:7|/home/b/Mira's files/Tivora|`);
  const ownButLocked = failureReason(error, '/home/b', t, { uid: owner, gid: 7 });
  assert.equal(ownButLocked, 'Einstellungen sind beschädigt.', 'nobody else has it');
});

test('the end runs once and in order, whatever fails or hangs on the way', async () => {
  const ended: string[] = [];
  const impatient: Timers = {
    after(_, run) {
      setTimeout(run, 50);
      return () => {};
    },
    every: () => () => {},
  };
  const shutdown = createShutdown((place) => ended.push(`${place} failed`), impatient);
  shutdown.add('windows', () => new Promise(() => {}));
  shutdown.add('shell', () => ended.push('shell'));
  shutdown.add('chat', () => Promise.reject(new Error('no answer')));
  shutdown.add('settings', async () => {
    await settled();
    ended.push('settings');
  });
  assert.equal(shutdown.quitting, false);
  const runs = [shutdown.run(), shutdown.run()];
  assert.equal(shutdown.quitting, true);
  await Promise.all(runs);
  assert.deepEqual(ended, ['settings', 'chat failed', 'shell']);
});

test('a deployment moves only those to its server who never chose one', () => {
  const next = { id: 'two', serverUrl: 'https://chat.firma.example/', serverToken: 'code', allowInsecure: false };
  const start = { serverToken: '', allowInsecure: false, deploymentApplied: 'one' };
  for (const [serverUrl, userHasServer, text, expected] of [
    [OFFICIAL_CHAT, true, JSON.stringify(next), [next.serverUrl, 'code', 'two']],
    [LOCAL_RELAY, true, JSON.stringify(next), [next.serverUrl, 'code', 'two']],
    ['https://mine.example/', true, JSON.stringify(next), ['https://mine.example/', '', 'two']],
    ['https://mine.example/', false, JSON.stringify(next), [next.serverUrl, 'code', 'two']],
    [OFFICIAL_CHAT, true, JSON.stringify({ ...next, id: 'one' }), [OFFICIAL_CHAT, '', 'one']],
    [
      OFFICIAL_CHAT,
      true,
      JSON.stringify({ ...next, serverUrl: 'http://chat.firma.example/' }),
      [OFFICIAL_CHAT, '', 'two'],
    ],
    [OFFICIAL_CHAT, true, 'not JSON', [OFFICIAL_CHAT, '', 'one']],
  ] as const) {
    const config = { ...start, serverUrl: serverUrl as string };
    applyDeployment(config, text, userHasServer);
    assert.deepEqual([config.serverUrl, config.serverToken, config.deploymentApplied], expected);
  }
});
