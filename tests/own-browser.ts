// Somebody's own browser, with the web site's pages: the real ones, from the real server.
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { TestContext } from 'node:test';
import { type Browser, type BrowserContextOptions, type CDPSession, chromium, type Page } from 'playwright-core';
import { browserFor, findBrowser } from '../platform/shell/find-browser.ts';
import { hostRules } from '../platform/shell/launch.ts';
import { USERS_BROWSER } from '../platform/shell/users-browser.ts';
import type { ProductServer } from '../product-server/server.ts';
import { startProductServer } from '../product-server/server.ts';
import { TEST_FLAGS } from './browser.ts';
import { webPages } from './built-pages.ts';
import { temporary } from './temporary.ts';
import { patient, until } from './waiting.ts';

/** The product server with its pages. */
export async function openSite(t: Pick<TestContext, 'after'>): Promise<ProductServer> {
  const server = await startProductServer({ dataDir: temporary(), pages: await webPages() });
  t.after(server.close);
  return server;
}

export async function openOwnBrowser(
  t: Pick<TestContext, 'after'>,
  { mapping }: Pick<ProductServer, 'mapping'>,
): Promise<{ readonly browser: Browser; person(options?: BrowserContextOptions): ReturnType<Browser['newPage']> }> {
  const browser = await chromium.launch({
    executablePath: findBrowser(),
    args: [...TEST_FLAGS, ...hostRules(mapping)],
  });
  t.after(() => browser.close());
  return {
    browser,
    /** A browser of their own, in German unless they say otherwise. */
    async person(options = {}) {
      const usual = { viewport: { width: 1280, height: 900 }, locale: 'de-DE' };
      return patient(await (await browser.newContext({ ...usual, ...options })).newPage());
    },
  };
}

/** What the app opened in its user's browser. */
export const openedByApp = (dataDir: string, address: RegExp): Promise<Page> =>
  until(async () => {
    const file = join(browserFor(dataDir).place, USERS_BROWSER, 'DevToolsActivePort');
    const [port] = existsSync(file) ? readFileSync(file, 'utf8').split('\n') : [];
    const browser = port && (await chromium.connectOverCDP(`http://127.0.0.1:${port}`).catch(() => undefined));
    if (!browser) return undefined;
    const pages = browser.contexts().flatMap((context) => context.pages());
    const found = pages.find((page) => address.test(page.url()));
    return found ? patient(found) : browser.close().then(() => undefined);
  });

export interface Device {
  /** The device's passkeys, to be put on another one. */
  passkeys(): Promise<readonly object[]>;
  learn(passkeys: readonly object[]): Promise<void>;
}

/** A device that holds passkeys, and whose owner always says yes. */
export async function giveDevice(page: Page): Promise<Device> {
  const session: CDPSession = await page.context().newCDPSession(page);
  await session.send('WebAuthn.enable');
  const { authenticatorId } = await session.send('WebAuthn.addVirtualAuthenticator', {
    options: {
      protocol: 'ctap2',
      transport: 'internal',
      hasResidentKey: true,
      hasUserVerification: true,
      isUserVerified: true,
      automaticPresenceSimulation: true,
    },
  });
  return {
    passkeys: async () => (await session.send('WebAuthn.getCredentials', { authenticatorId })).credentials,
    async learn(passkeys) {
      for (const credential of passkeys) {
        await session.send('WebAuthn.addCredential', { authenticatorId, credential: credential as never });
      }
    },
  };
}
