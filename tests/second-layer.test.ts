// Two members read the Second Layer of one page: Mira beside its chat, Tomek in a window of its own.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { layerFor } from '../app/shared/layers/second-layer.ts';
import { type LaidAccount, layAccount } from './accounts.ts';
import { call, isReadBy, runApp, startApp, state } from './app.ts';
import { layLayer } from './layers.ts';
import { openApp, openServer, through } from './memory-app.ts';
import { accessible, addPage, picture } from './pictures.ts';
import { temporary } from './temporary.ts';
import { until } from './waiting.ts';

const MOON = 'https://mondlicht.example/finsternis';
const BREAD = 'https://backtag.example/kartoffelbrot';

test('two members count each other, and each finds their Second Layers again', async (t) => {
  const server = await openServer(t, 'mondlicht.example', 'backtag.example');
  const [mira, tomek] = [await layAccount(server, 'Mira'), await layAccount(server, 'Tomek')];
  const options = { dataDir: temporary(), mapping: server.mapping };
  let app = await startApp(options);
  t.after(() => app.quit());

  const layer = (name: string) =>
    app.page.frameLocator('.layer-frame').getByRole('heading', { level: 1, name }).waitFor();
  async function signIn({ email, password, username }: LaidAccount): Promise<void> {
    // The page goes with its reader, and maybe before the answer.
    await call(app.page, 'sign-in', { action: 'login', email, password }).catch(() => {});
    await isReadBy(app.page, username);
    await app.page.waitForSelector('#settings');
  }
  await app.page.setViewportSize({ width: 1440, height: 900 });
  await signIn(mira);
  await addPage(app.page, MOON);
  await app.page.click('#workspace-reset');
  await layer('mondlicht.example');

  const other = await openApp(t, { server });
  await through(other, () => other.call('sign-in', { action: 'login', email: tomek.email, password: tomek.password }));
  await other.call('open-layer', { url: MOON, title: 'Finsternis' });
  await other.call('workspace', { layerPlacement: 'window' });
  const window = await until(() => other.shell?.windows.find(({ path, closed }) => !closed && path.includes('layer-')));
  await other.shell?.call(window, 'layer-request', { action: 'open', url: MOON, title: 'Finsternis' });
  const pageIds = [layerFor(MOON)?.id ?? ''];
  const waitForCount = (people: number) =>
    until(async () => {
      const reply = (await other.call('layer-request', { action: 'dashboard', pageIds })) as never as {
        pageStats: Record<string, { online: number }>;
      };
      return reply.pageStats[pageIds[0] ?? '']?.online === people;
    });
  const waitForListed = (people: number) =>
    app.page.waitForSelector(`.room .figures span:has([href="#i-layer"]):text-is("${people}")`);
  await waitForCount(2);
  await waitForListed(2);
  await picture(app.page, 'second-layer', ['narrow', 'medium', 'wide']);
  await accessible(app.page);
  await other.call('anonymous', true);
  await waitForListed(1);

  await app.page.click('[data-pane=layer] [title="In einem eigenen Fenster öffnen"]');
  const own = await until(() =>
    app.page
      .context()
      .pages()
      .find((page) => page.url().includes('layer-window')),
  );
  await own.getByRole('heading', { name: 'mondlicht.example' }).waitFor();
  await picture(own, 'second-layer-window', ['narrow', 'medium']);
  await accessible(own);
  // The window may be gone before the click has ended.
  await own
    .getByText('In die App')
    .click()
    .catch(() => {});
  await layer('mondlicht.example');
  await app.quit();

  app = await startApp(options);
  await app.page.setViewportSize({ width: 1440, height: 900 });
  await layer('mondlicht.example');
  const shared = `tivora://share/layer?id=${layLayer(server, BREAD)}`;
  const second = await runApp({ ...options, args: [shared] });
  await second.ended;
  await layer('backtag.example');

  // Another reader's page loads anew, and answers nothing meanwhile.
  const tabs = async () => {
    const { layerWindows } = await until(() => state(app.page).catch(() => undefined));
    return layerWindows.map(({ url }) => url).sort();
  };
  const hers = await tabs();
  assert.ok(hers.includes(MOON) && hers.includes(BREAD), hers.join());
  await call(app.page, 'sign-out').catch(() => {});
  await isReadBy(app.page);
  assert.ok(!(await tabs()).includes(BREAD));
  await signIn(mira);
  await until(async () => (await tabs()).join() === hers.join());
  await layer('backtag.example');
});
