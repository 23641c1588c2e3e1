// How tests wait for what takes its time.
import { existsSync, readFileSync } from 'node:fs';

/** Until everything that is due by now has run. */
export const settled = (): Promise<unknown> => new Promise((done) => setImmediate(done));

/** Until there is something to find. On a busy machine anything may take its time. */
export async function until<T>(find: () => T | undefined | false | Promise<T | undefined | false>): Promise<T> {
  for (const end = Date.now() + 45_000; Date.now() < end; ) {
    const found = await find();
    if (found) return found;
    await new Promise((done) => setTimeout(done, 20));
  }
  throw new Error(`It never happened: ${find}`);
}

/** What another program writes into a file: the file is there a moment earlier. */
export const writtenIn = (file: string): Promise<string> => until(() => existsSync(file) && readFileSync(file, 'utf8'));
