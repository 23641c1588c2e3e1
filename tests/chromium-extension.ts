// Our extension's Chromium build in a real browser.
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { TestContext } from 'node:test';
import { type BrowserContext, chromium, type Page, type Worker } from 'playwright-core';
import type { HostMapping } from '../platform/network/host-mapping.ts';
import { findBrowser } from '../platform/shell/find-browser.ts';
import { hostRules } from '../platform/shell/launch.ts';
import { buildExtension } from '../tools/build-extension.ts';
import { TEST_FLAGS } from './browser.ts';
import { isWholeRun } from './built-pages.ts';
import { patient, until } from './waiting.ts';

/** What a user has stored who allows everything and is paired. */
export const ALLOWED = { grantSetupComplete: true, activityEnabled: true, pairingToken: 'ab12'.repeat(8) };

export interface ChromiumOptions {
  /** Where the extension looks for the app. */
  readonly port: number;
  /** Leads to a real server; without it, every address has the same page. */
  readonly mapping?: HostMapping;
  /** The extension's folder; without it, a fresh one is built. */
  readonly extension?: string;
}

export async function browseChromium(t: TestContext, { port, mapping, extension }: ChromiumOptions) {
  const folder = mkdtempSync(join(tmpdir(), 'extension-'));
  const path = extension ?? join(await buildExtension(join(folder, 'built'), port), 'chromium');
  // The oldest browser that the manifest admits has no `URL.parse`.
  for (const script of ['background.js', 'popup.js', 'web-bridge.js']) {
    const file = join(path, script);
    writeFileSync(file, `delete URL.parse;\n${readFileSync(file, 'utf8')}`);
  }
  const [rules, ...trust] = hostRules(mapping);
  const context = await chromium.launchPersistentContext(join(folder, 'profile'), {
    executablePath: findBrowser(),
    args: [
      ...TEST_FLAGS,
      // Some tests open eighty sites at once: a process for each would keep the machine busy for a minute.
      '--disable-site-isolation-trials',
      '--renderer-process-limit=3',
      `--disable-extensions-except=${path}`,
      `--load-extension=${path}`,
      // The browser reaches nothing outside this machine.
      `${rules},MAP * ~NOTFOUND,EXCLUDE 127.0.0.1`,
      ...trust,
    ],
  });
  t.after(async () => {
    await context.close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
  });
  // Patience with the first page holds for all that open later.
  context.pages().forEach(patient);
  if (!mapping) {
    const page = { contentType: 'text/html', body: '<title>Seite</title>' };
    // The extension itself reaches nobody, whether it asks before this or after.
    await context.route(/^https?:/, (route) => (route.request().serviceWorker() ? route.abort() : route.fulfill(page)));
  }
  const worker = context.serviceWorkers()[0] ?? (await context.waitForEvent('serviceworker'));
  if (mapping) {
    // A fresh installation opens its guide, where there is one.
    const guide = await until(() => context.pages().find((page) => page.url() !== 'about:blank'));
    await guide.close();
  }
  return { context, worker, home: new URL('/', worker.url()).href };
}

/** The extension's own interface, as scripts in its pages and its worker have it. */
export interface Extension {
  readonly storage: { readonly local: { set(values: object): Promise<void> } };
}

export const store = (where: Worker | Page, values: object): Promise<void> =>
  (where as Worker).evaluate(
    (values) => (globalThis as unknown as { chrome: Extension }).chrome.storage.local.set(values),
    values,
  );

export async function openAll(context: BrowserContext, addresses: readonly string[]): Promise<void> {
  await Promise.all(
    addresses.map(async (address) => {
      const page = await context.newPage();
      await page.goto(address).catch(() => undefined);
    }),
  );
}

export interface Developer {
  updateProfileConfiguration(change: object): Promise<void>;
  updateExtensionConfiguration(change: object): Promise<void>;
  reload(id: string, how: object): Promise<void>;
  getExtensionsInfo(): Promise<{ id: string; manifestErrors: unknown[]; runtimeErrors: unknown[] }[]>;
}

/** The browser's own page about extensions. Those that no store installed are only reloaded for developers. */
export async function asDeveloper(context: BrowserContext): Promise<Page> {
  const extensions = await context.newPage();
  await extensions.goto('chrome://extensions');
  await extensions.evaluate(() =>
    (
      globalThis as unknown as { chrome: { developerPrivate: Developer } }
    ).chrome.developerPrivate.updateProfileConfiguration({
      inDeveloperMode: true,
    }),
  );
  return extensions;
}

/** Takes a picture of the popup in each language, as high as it is. */
export async function popupPictures(popup: Page, name: string): Promise<void> {
  // The popup is behind another tab here, where Playwright's own pictures take a second each.
  const devtools = await popup.context().newCDPSession(popup);
  mkdirSync('build/screens', { recursive: true });
  for (const language of ['en', 'es', 'fr', 'de']) {
    await popup.locator('#language').selectOption(language);
    await popup.locator(`html[lang=${language}]`).waitFor();
    if (isWholeRun) continue;
    const { data } = await devtools.send('Page.captureScreenshot');
    writeFileSync(`build/screens/popup-${name}-${language}.png`, data, 'base64');
  }
  await devtools.detach();
}
