import assert from 'node:assert/strict';
import fs from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { temporary } from '../../../tests/temporary.ts';
import { settled } from '../../../tests/waiting.ts';
import { nativeTranslator } from '../startup/native-ui-language.ts';
import { cleanUpAttempts, cleanUpInstallers } from './clean-up-updates.ts';
import type { UpdateItem } from './release-feed.ts';
import { createUpdateNotifier } from './update-notifier.ts';

test('a new version is announced once, at the tray icon where no notice shows, and later where neither does', async () => {
  const events: string[] = [];
  let now = 0;
  let giveUp = () => {};
  let toast: 'shown' | 'refused' | 'silent' = 'shown';
  let balloon = false;
  const notifier = createUpdateNotifier({
    show({ body }) {
      events.push(body.split(' ')[1] ?? '');
      if (toast === 'silent') return new Promise(() => {});
      return Promise.resolve(toast === 'shown' ? () => void events.push('taken back') : undefined);
    },
    fallback: () => balloon,
    rememberBuild: (build) => events.push(`known ${build}`),
    onAccepted: () => {},
    report: () => {},
    t: nativeTranslator(() => 'de'),
    clock: {
      now: () => now,
      every: () => () => {},
      after(milliseconds, run) {
        assert.equal(milliseconds, 10_000);
        giveUp = run;
        return () => {
          giveUp = () => {};
        };
      },
    },
  });
  const notify = async (build: number) => {
    notifier.notify({ build, version: `1.9.${build}` } as UpdateItem);
    await settled();
    return events.splice(0);
  };
  assert.deepEqual(await notify(1), ['1.9.1', 'known 1']);
  assert.deepEqual(await notify(1), []);
  toast = 'refused';
  assert.deepEqual(await notify(2), ['taken back', '1.9.2']);
  now = 299_999;
  assert.deepEqual(await notify(2), []);
  now = 300_000;
  toast = 'silent';
  balloon = true;
  assert.deepEqual(await notify(2), ['1.9.2']);
  giveUp();
  assert.deepEqual(await notify(2), ['known 2']);
  notifier.dispose();
  assert.deepEqual(await notify(3), []);
});

test('what earlier updates left is removed, and nothing that is still of use', async () => {
  const folder = temporary();
  const now = Date.now();
  const token = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`;
  const put = (name: string, minutesAgo: number) => {
    fs.writeFileSync(join(folder, name), '');
    const time = new Date(now - minutesAgo * 60_000);
    fs.utimesSync(join(folder, name), time, time);
  };
  const sha256 = 'ab'.repeat(32);
  const part = `.exe.${sha256}.part`;
  // A higher build of the version that is installed.
  const keptFiles = ['Tivora-Setup-1.9.0.exe', `Tivora-Setup-1.9.0${part}`, `job-${token(1)}.json`, 'repair.json'];
  const removedFiles = [
    'Tivora-Setup-1.8.12.exe',
    `Tivora-Setup-1.9.0${part.replace('ab', 'cd')}`,
    `job-${token(2)}.json`,
    `native-worker-${token(2)}.exe`,
    `handoff-${token(2)}.json.cancel`,
  ];
  for (const name of keptFiles) put(name, 3);
  for (const name of removedFiles) put(name, 90);
  const receipts = Array.from({ length: 25 }, (_, age) => `handoff-${token(100 + age)}.json`);
  receipts.forEach((name, age) => {
    put(name, 100 + age);
  });
  await cleanUpAttempts(folder, now);
  await cleanUpInstallers(folder, { version: '1.9.0', sha256 });
  assert.deepEqual(fs.readdirSync(folder).sort(), [...keptFiles, ...receipts.slice(0, 20)].sort());
  await cleanUpInstallers(folder, undefined);
  assert.ok(!fs.readdirSync(folder).some((name) => name.startsWith('Tivora')), 'this app is the newest');
  await cleanUpAttempts(join(folder, 'none'));
});
