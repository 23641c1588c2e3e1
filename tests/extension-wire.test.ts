// Word for word what leaves a browser, with each switch on and off: what is off says nothing, and what is on speaks of
// public pages alone.
import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import { startProductServer } from '../product-server/server.ts';
import { browseChromium, store } from './chromium-extension.ts';
import { browseFirefox, FIREFOX, proxyTo } from './firefox-extension.ts';
import { listen } from './listening-app.ts';
import { temporary } from './temporary.ts';
import { until } from './waiting.ts';
import { inWebApp, webApp } from './web-app.ts';

const PAIRING = 'ab12'.repeat(8);
const NOTHING = {
  enabled: false,
  nativeEnabled: false,
  webEnabled: false,
  followEnabled: false,
  activityEnabled: false,
  quoteEnabled: false,
  appearanceEnabled: false,
};
const ACTIVITY = { ok: true, hasContent: false, chatAvailable: true, counts: {} };

/** A browser in which the web app and somebody's account stay open, while one tab goes from page to page. */
interface Watched {
  go(url: string): Promise<unknown>;
  allow(values: Partial<typeof NOTHING>): Promise<unknown>;
  /** All that the web app heard. */
  web(): Promise<string>;
}

/** The product server, which also keeps what it is told. */
async function openServer(t: TestContext) {
  const reports: string[] = [];
  const server = await startProductServer({
    dataDir: temporary(),
    sites: {
      'tivora.example': webApp,
      'shop.example': () => ({ body: '<title>Laden</title>', headers: { 'Content-Type': 'text/html' } }),
      async 'www.ostrilo.example'({ url, body }) {
        if (url.pathname !== '/site-activity.php') return undefined;
        const parts: Buffer[] = [];
        for await (const part of body) parts.push(part);
        reports.push(Buffer.concat(parts).toString());
        return { body: ACTIVITY };
      },
    },
  });
  t.after(server.close);
  return { server, reports };
}

/** Each page is named after what is allowed while it is open, and who hears of it then. */
async function watch(
  phases: readonly (readonly [allowed: Partial<typeof NOTHING>, page: string, hearing: readonly string[]])[],
  { go, allow, web }: Watched,
  wires: { readonly app: readonly string[]; readonly server: readonly string[] },
): Promise<void> {
  const heardBy = async (page: string) => {
    const all = { app: wires.app.join(), server: wires.server.join(), web: await web() };
    return Object.entries(all).flatMap(([name, text]) => (text.includes(`/${page}"`) ? name : []));
  };
  for (const [allowed, page, hearing] of phases) {
    // Everyone who may hear from now on also hears of what is open already.
    await go('about:blank');
    await allow(allowed);
    await go(`https://shop.example/${page}`);
    await until(async () => {
      const now = await heardBy(page);
      return hearing.every((name) => now.includes(name));
    });
    // What is heard too much comes half a second later. A busy machine may hide that, and never makes it up.
    await new Promise((done) => setTimeout(done, 900));
  }
  for (const [, page, hearing] of phases) assert.deepEqual(await heardBy(page), hearing, page);
  assert.doesNotMatch(wires.app.join() + wires.server.join() + (await web()), /konto|geheim/);
}

test('Chromium says what each switch allows, and no more', async (t) => {
  const app = await listen(t);
  const { server, reports } = await openServer(t);
  const { context, worker } = await browseChromium(t, { port: app.port, mapping: server.mapping });
  const allow = (values: object) => store(worker, values);
  await allow({ ...NOTHING, grantSetupComplete: true, pairingToken: PAIRING });
  const [account, web, page] = [await context.newPage(), await context.newPage(), await context.newPage()];
  await account.goto('https://shop.example/konto?token=geheim');
  await web.goto('https://tivora.example/app/');
  await watch(
    [
      [{}, 'nichts', []],
      [{ enabled: true, nativeEnabled: true }, 'nur-app', ['app']],
      [{ activityEnabled: true }, 'hinweise', ['app', 'server']],
      [{ webEnabled: true }, 'alle', ['app', 'server', 'web']],
      [{ activityEnabled: false }, 'ohne-hinweise', ['app', 'web']],
      [{ activityEnabled: true, webEnabled: false }, 'ohne-web', ['app', 'server']],
      [{ nativeEnabled: false, webEnabled: true }, 'ohne-app', ['server', 'web']],
      [{ enabled: false, nativeEnabled: true }, 'ohne-alles', []],
      [{ enabled: true }, 'wieder', ['app', 'server', 'web']],
    ],
    { go: (url) => page.goto(url), allow, web: () => inWebApp(web, 'JSON.stringify(heard)') },
    { app: app.raw, server: reports },
  );
});

const HINTS = '[data-grant=activityEnabled]';
const HERE = { skip: !FIREFOX && 'Firefox is not installed' };

test('Firefox says what each switch allows, and its user can allow hints again', HERE, async (t) => {
  const app = await listen(t);
  const { server, reports } = await openServer(t);
  const ports = { app: app.port, proxy: await proxyTo(t, server.mapping) };
  const { open, go, run, click, popup } = await browseFirefox(t, ports, PAIRING);
  await open('https://shop.example/konto?token=geheim');
  const web = await open('https://tivora.example/app/');
  const page = await open('about:blank');
  async function allow({ activityEnabled, ...values }: Partial<typeof NOTHING>): Promise<void> {
    await run(popup, `browser.storage.local.set(${JSON.stringify(values)})`);
    if (activityEnabled === undefined) return;
    // The browser itself is asked as well, and only a click may do that.
    const box = `document.querySelector('${HINTS}')`;
    await until(async () => (await run(popup, `String(${box}.disabled)`)) === 'false');
    if ((await run(popup, `String(${box}.checked)`)) !== String(activityEnabled)) await click(popup, HINTS);
    await until(
      async () => (await run(popup, `${box}.disabled + ' ' + ${box}.checked`)) === `false ${activityEnabled}`,
    );
  }
  await watch(
    [
      [{}, 'anfangs', ['app', 'web']],
      [{ activityEnabled: true }, 'hinweise', ['app', 'server', 'web']],
      [{ activityEnabled: false }, 'ohne-hinweise', ['app', 'web']],
      [{ activityEnabled: true, webEnabled: false }, 'ohne-web', ['app', 'server']],
      [{ enabled: false }, 'ohne-alles', []],
      [{ enabled: true, webEnabled: true }, 'wieder', ['app', 'server', 'web']],
    ],
    { go: (url) => go(page, url), allow, web: () => run(web, 'JSON.stringify(heard)') },
    { app: app.raw, server: reports },
  );
});
