// The pages of the app and of the web site, as somebody who installs them gets them. Building them takes longer than most
// tests: a whole run does it once for all, and a test file that runs by itself once for all its tests. Anyone who changes
// them takes a copy.
import { buildPages } from '../tools/build.ts';
import { buildWeb } from '../tools/build-web.ts';
import { temporary } from './temporary.ts';

const once = (shared: string, build: (folder: string) => Promise<string>) => {
  let built: Promise<string> | undefined;
  return (): Promise<string> => {
    const there = process.env[shared];
    built ??= there ? Promise.resolve(there) : build(temporary());
    return built;
  };
};

/** Whether all tests run together. */
export const isWholeRun = 'TIVORA_TEST_PAGES' in process.env;

export const pages = once('TIVORA_TEST_PAGES', buildPages);
export const webPages = once('TIVORA_TEST_WEB', buildWeb);

/** Shares the built pages with all tests that this process starts from now on. The folders go with it. */
export async function sharePages(): Promise<void> {
  const [app, web] = await Promise.all([pages(), webPages()]);
  Object.assign(process.env, { TIVORA_TEST_PAGES: app, TIVORA_TEST_WEB: web });
}
