// How tests wait for what takes its time.
import { existsSync, readFileSync } from 'node:fs';
import type { Page } from 'playwright-core';

/** On a busy machine anything may take its time. What waits so long has failed on every machine. */
const TIMEOUT = 90_000;

/** Its own patience is made for idle machines. */
export function patient(page: Page): Page {
  // Also for the pages that open beside it.
  page.context().setDefaultTimeout(TIMEOUT);
  page.setDefaultTimeout(TIMEOUT);
  return page;
}

/** Until everything that is due by now has run. */
export const settled = (): Promise<unknown> => new Promise((done) => setImmediate(done));

/** Until there is something to find. */
export async function until<T>(find: () => T | undefined | false | Promise<T | undefined | false>): Promise<T> {
  for (const end = Date.now() + TIMEOUT; Date.now() < end; ) {
    const found = await find();
    if (found) return found;
    await new Promise((done) => setTimeout(done, 20));
  }
  throw new Error(`It never happened: ${find}`);
}

/** What another program writes into a file: the file is there a moment earlier. */
export const writtenIn = (file: string): Promise<string> => until(() => existsSync(file) && readFileSync(file, 'utf8'));
