// Somebody's own browser, with the web site's pages: the real ones, from the real server.
import type { TestContext } from 'node:test';
import { type Browser, type BrowserContextOptions, chromium } from 'playwright-core';
import { findBrowser } from '../platform/shell/find-browser.ts';
import { hostRules } from '../platform/shell/launch.ts';
import type { ProductServer } from '../product-server/server.ts';
import { startProductServer } from '../product-server/server.ts';
import { buildWeb } from '../tools/build-web.ts';
import { temporary } from './memory-app.ts';

let built: Promise<string> | undefined;
/** Once for all tests of a file. */
export const webPages = (): Promise<string> => {
  built ??= buildWeb(temporary());
  return built;
};

/** The product server with its pages. */
export async function openSite(t: Pick<TestContext, 'after'>): Promise<ProductServer> {
  const server = await startProductServer({ dataDir: temporary(), pages: await webPages() });
  t.after(server.close);
  return server;
}

export async function openBrowser(
  t: Pick<TestContext, 'after'>,
  { mapping }: Pick<ProductServer, 'mapping'>,
): Promise<{ readonly browser: Browser; person(options?: BrowserContextOptions): ReturnType<Browser['newPage']> }> {
  const browser = await chromium.launch({
    executablePath: findBrowser(),
    args: ['--no-sandbox', ...hostRules(mapping)],
  });
  t.after(() => browser.close());
  return {
    browser,
    /** A browser of their own, in German unless they say otherwise. */
    person: (options = {}) => browser.newPage({ viewport: { width: 1280, height: 900 }, locale: 'de-DE', ...options }),
  };
}
