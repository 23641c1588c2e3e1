// How tests wait for what takes its time.
import { existsSync, readFileSync } from 'node:fs';
import type { Page } from 'playwright-core';

/** On a busy machine anything may take its time. What waits so long has failed on every machine. */
const TIMEOUT = 90_000;

/** Lets a page wait as long as the tests do: its own patience is made for idle machines. */
export function patient(page: Page): Page {
  // This holds for the pages that open beside it, too.
  page.context().setDefaultTimeout(TIMEOUT);
  page.setDefaultTimeout(TIMEOUT);
  return page;
}

/** Waits until everything that is due by now has run. */
export const settled = (): Promise<unknown> => new Promise((done) => setImmediate(done));

async function within<T>(time: number, find: () => T | undefined | false | Promise<T | undefined | false>) {
  for (const end = Date.now() + time; Date.now() < end; ) {
    const found = await find();
    if (found) return found;
    await new Promise((done) => setTimeout(done, 20));
  }
  return undefined;
}

/** Waits until there is something to find, and gives it. */
export async function until<T>(find: () => T | undefined | false | Promise<T | undefined | false>): Promise<T> {
  const found = await within(TIMEOUT, find);
  if (found) return found;
  throw new Error(`It never happened: ${find}`);
}

/** Gives what comes of a press, or nothing: a busy browser drops some, and people then press again. */
export const soon = <T>(find: () => T | undefined | false): Promise<T | undefined> => within(5000, find);

/** Waits for what another program writes into a file, which is there a moment before its text. */
export const writtenIn = (file: string): Promise<string> => until(() => existsSync(file) && readFileSync(file, 'utf8'));
