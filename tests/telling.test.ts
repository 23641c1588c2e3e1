// An owner tells users something, and sets what they earn and may do: the console's own page, and a real server.
import assert from 'node:assert/strict';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { PRODUCT_HOST } from '../app/shared/build-settings.ts';
import type { LevelAccessSettings, MailInventory } from '../app/shared/console/features-actions.ts';
import type { XpOverview } from '../app/shared/console/points-actions.ts';
import { layerFor } from '../app/shared/layers/second-layer.ts';
import type { XpState } from '../app/shared/levels/level-state.ts';
import type { OperatorPollReply } from '../app/shared/support/service-messages.ts';
import { createFetch } from '../platform/network/client.ts';
import { startProductServer } from '../product-server/server.ts';
import { feedKey, releaseOf } from '../tools/feed.ts';
import { layAccount } from './accounts.ts';
import { openConsole } from './console.ts';
import { GIF } from './layers.ts';
import { temporary } from './temporary.ts';
import { until } from './waiting.ts';

const id = () => crypto.randomUUID().replaceAll('-', '');
const url = 'https://hoehenweg.example/falkengrat';

test('what an owner tells and decides reaches those whom it is for', async (t) => {
  const server = await startProductServer({ dataDir: temporary(), roles: ['Mira=owner'] });
  t.after(server.close);
  const fetch = createFetch(server.mapping);
  const layers = `https://${PRODUCT_HOST}/layers.php`;
  async function signIn(name: string) {
    const account = await layAccount(server, name);
    const headers = { Authorization: `Bearer ${server.accounts.signIn(account.id).token}` };
    const ask = async (action: string, fields: object = {}) => {
      const body = JSON.stringify({ action, anonymous: false, ...fields });
      const reply = await fetch({ url: layers, method: 'POST', headers, body, timeout: 60_000, limit: 1_000_000 });
      return { status: reply.status, ...JSON.parse(reply.body.toString()) };
    };
    const own = { client: id(), platform: 'pcapp', version: '1.9.0', language: 'en' };
    const about = {
      ...own,
      capabilities: { operatorMessages: 1, appRepair: 0, nativeWindows: true, checkUpdate: true },
    };
    return {
      ...account,
      headers,
      ask,
      poll: (): Promise<OperatorPollReply> =>
        ask('operator-message-poll', { ...about, settingsRevision: -1, events: [], resolved: [] }),
      tell: (message: string, status: string) => ask('operator-message-ack', { ...about, message, status }),
    };
  }
  const [mira, jonas, aylin] = [await signIn('Mira'), await signIn('Jonas'), await signIn('Aylin')];

  const actions = ['', '-save', '-preview', '-send', '-cancel'].map((part) => `admin-operator-messages${part}`);
  const answers = Object.fromEntries(actions.map((action) => [action, (fields: object) => mira.ask(action, fields)]));
  const console = await openConsole({ page: 'operator-messages', answers });
  t.after(console.close);
  const { page } = console;
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await page.fill('[name=title-de]', 'Kurze Pause am Sonntag');
  await page.fill('[name=body-de]', 'Danach sind alle Chats wieder da.');
  await page.locator('summary', { hasText: 'EN · optionale' }).click();
  await page.fill('[name=title-en]', 'A short break on Sunday');
  await page.fill('[name=body-en]', 'Your chats are there again afterwards.');
  await page.selectOption('[name=action]', 'open-updates');
  await button('Senden').click();
  await button('Genau diese Meldung bereitstellen').click();
  await page.getByText('Meldung bereitgestellt.').waitFor();
  const [message] = (await jonas.poll()).messages;
  assert.deepEqual([message?.title, message?.action], ['A short break on Sunday', { kind: 'open-updates' }]);
  assert.equal((await aylin.poll()).messages.length, 1);
  for (const status of ['shown', 'action-clicked', 'action-succeeded', 'acknowledged']) {
    assert.equal((await jonas.tell(String(message?.id), status)).status, 200);
  }
  await until(async () => (await page.locator('.sent td').allInnerTexts()).join() === '2,1,1,0,1,1,0');
  await button('Zurückziehen').click();
  await page.locator('dialog').getByRole('button', { name: 'Zurückziehen' }).click();
  await page.getByText('Zurückgezogen').waitFor();
  const after = await aylin.poll();
  assert.deepEqual([after.messages, after.revoked], [[], [message?.id]]);

  const { policy } = (await mira.ask('admin-xp')) as XpOverview;
  await mira.ask('admin-xp-save', { revision: policy.revision, weights: { post: 20 } });
  const points = async () => ((await jonas.ask('xp-state')) as XpState).progress.points;
  const before = await points();
  await jonas.ask('open', { url, title: 'Falkengrat' });
  const layer = layerFor(url)?.id;
  const post = {
    type: 'post',
    layer,
    title: 'Neu hier',
    body: 'So sah es heute aus.',
    rating: 5,
    attachments: [],
    draftFiles: [],
  };
  assert.equal((await jonas.ask('publish', { ...post, requestId: id(), draftId: id() })).status, 200);
  assert.equal((await points()) - before, 20);

  const { version, matrix } = (await mira.ask('admin-level-access')) as LevelAccessSettings;
  assert.equal((await mira.ask('admin-level-save', { enabled: true, version, matrix })).status, 200);
  const photo = new FormData();
  for (const [name, value] of Object.entries({ layer: String(layer), title: 'Gipfel', requestId: id() }))
    photo.set(name, value);
  photo.set('file', new Blob([new Uint8Array(GIF)]), 'gipfel.gif');
  const form = new Response(photo);
  const upload = await fetch({
    url: layers,
    method: 'POST',
    headers: { ...jonas.headers, 'Content-Type': form.headers.get('content-type') ?? '' },
    body: Buffer.from(await form.arrayBuffer()),
    timeout: 60_000,
    limit: 100_000,
  });
  assert.deepEqual([upload.status, /für deine Stufe noch nicht/.test(upload.body.toString())], [403, true]);
  assert.equal(
    (await jonas.ask('publish', { ...post, title: 'Nur Text', requestId: id(), draftId: id() })).status,
    200,
  );

  await aylin.ask('release-mail-set', { enabled: true });
  const { releaseNews } = (await mira.ask('admin-mail')) as MailInventory;
  const values = { releaseMailEnabled: true, releaseMailAppEnabled: true, releaseMailWebEnabled: false };
  const save = { group: 'releaseMail', revision: releaseNews?.revision, values, password: mira.password };
  assert.equal((await mira.ask('admin-feature-save', save)).status, 200);
  const folder = temporary();
  const installer = join(folder, 'installer.exe');
  writeFileSync(installer, 'new');
  server.publish(releaseOf(installer, feedKey(folder), { version: '1.9.1', build: 999 }));
  await until(() => server.mailbox.latest(aylin.email)?.subject.includes('1.9.1'));
  assert.equal(server.mailbox.latest(jonas.email), undefined);
});
