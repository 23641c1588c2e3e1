// A new version of the app, from the feed to the worker that takes it over.
import assert from 'node:assert/strict';
import { randomBytes } from 'node:crypto';
import { readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { releaseInfo } from '../app/shared/updates/release-info.ts';
import { feedKey, releaseOf, trustFeeds } from '../tools/feed.ts';
import { openApp, openServer } from './memory-app.ts';
import { temporary } from './temporary.ts';

const INSTALLER = '/Tivora-Setup-1.9.1.exe';

test('a release loads by itself, waits when it is put off, and is handed over only as it was signed', async (t) => {
  const server = await openServer(t);
  const [pages, dataDir, releases] = [temporary(), temporary(), temporary()];
  const key = feedKey(releases);
  trustFeeds(pages, key);
  const bytes = randomBytes(3_000_000);
  const file = join(releases, 'installer.exe');
  writeFileSync(file, bytes);
  const build = releaseInfo.build + 1;
  server.publish(releaseOf(file, key, { version: '1.9.1', build }));
  server.fail(INSTALLER, { kind: 'broken', after: 1_000_000 });

  const handedOver: boolean[] = [];
  const options = {
    server,
    dataDir,
    pages,
    async launchInstaller(installer: string) {
      handedOver.push(readFileSync(installer).equals(bytes));
      return { receipt: '', worker: 'native-v1' } as const;
    },
  };
  const app = await openApp(t, options);
  await app.until(({ update }) => update.message.startsWith('Das Update ist verfügbar. Der Hintergrunddownload wird'));
  server.fail(INSTALLER);
  await app.until(({ update }) => update.status === 'ready' && update.downloaded);
  await app.call('defer-restart');
  assert.equal((await app.state()).update.status, 'deferred');

  // Somebody puts another program in the installer's place.
  const staged = join(dataDir, 'updates', INSTALLER);
  writeFileSync(staged, randomBytes(bytes.length));
  assert.deepEqual(await app.call('install-update'), { ok: true });
  assert.deepEqual([await app.ended, handedOver], [0, [true]]);
  const { sent } = app.shell?.windows[0] ?? { sent: [] };
  const asked = sent.filter(({ channel }) => /^(hold-input|save-drafts)$/.test(channel)).map(({ payload }) => payload);
  assert.deepEqual(asked, [true, 1]);

  // The installer failed, and told nobody: the old version says so, and stays.
  const again = await openApp(t, options);
  const { update } = await again.until((state) => state.update.availableVersion !== undefined && state);
  assert.deepEqual([update.phase, update.code], ['handoff-failed', 'UPDATE_INSTALLATION_FAILED']);
  assert.equal(handedOver.length, 1);
  assert.deepEqual(readdirSync(join(dataDir, 'updates')), ['Tivora-Setup-1.9.1.exe']);
});

test('where something else is called like the folder for updates, the app starts and says so', async (t) => {
  const server = await openServer(t);
  const [pages, releases] = [temporary(), temporary()];
  const key = feedKey(releases);
  trustFeeds(pages, key);
  const file = join(releases, 'installer.exe');
  writeFileSync(file, randomBytes(1_000_000));
  server.publish(releaseOf(file, key, { version: '1.9.1', build: releaseInfo.build + 1 }));
  const launchInstaller = () => assert.fail();
  for (const put of [(path: string) => writeFileSync(path, ''), (path: string) => symlinkSync('/nowhere', path)]) {
    const dataDir = temporary();
    put(join(dataDir, 'updates'));
    const app = await openApp(t, { server, dataDir, pages, launchInstaller });
    await app.until(({ update }) => update.message.startsWith('Das Update kann nicht gespeichert werden, weil'));
  }
});
