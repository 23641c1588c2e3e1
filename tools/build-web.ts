// Builds the pages for people's own browsers into `build/web`, laid out as the server shows them. Each page has one
// script and one style sheet: some are opened where nothing else may load.
import { cpSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { build, type Plugin } from 'esbuild';
import { guideFile, pageFile } from '../app/shared/site-pages.ts';
import { LANGUAGES } from '../app/shared/texts/language.ts';
import { aboutPage } from '../app/web/about/about-page.ts';
import { DOWNLOADS } from '../app/web/about/downloads.ts';
import { HOME } from '../app/web/about/home.ts';
import { IMPRINT } from '../app/web/about/imprint.ts';
import { JOIN } from '../app/web/about/join.ts';
import { PRIVACY } from '../app/web/about/privacy.ts';
import { SUPPORT } from '../app/web/about/support.ts';
import { guidePage, topicStyles } from '../app/web/guide/guide-page.ts';
import { withoutScripts } from '../app/web/without-scripts.ts';
import { takeList, writeList } from '../product-server/publishing/file-list.ts';
import { licencesOf } from './licences.ts';
import { PAGE_SETTINGS, withDrawings } from './page-settings.ts';
import { textsOf } from './page-texts.ts';

const PAGES = ['app/web/account/konto', 'app/web/opener/open'];
/** The sign-in of the Control Room looks like the account page, and has no style sheet of its own. */
const CONSOLE_SIGN_IN = 'app/web/account/control-login';
/** The guide's documents are made of what the help knows, too. */
const GUIDE = 'app/web/guide/guide';
const ABOUT = 'app/web/about/about';

export const WEB_PAGES = 'build/web';
/** The next state of the pages, until the owner approves it. The server looks for this folder beside the pages. */
export const CANDIDATE = 'build/candidate';

/**
 * Before a script tells which design its reader chose, and where none runs, a page is as dark as their system. Over a slow
 * line its words come before their font.
 */
const atOnce: Plugin = {
  name: 'at-once',
  setup({ onLoad }) {
    onLoad({ filter: /[\\/]kit[\\/]tokens\.css$/ }, ({ path }) => {
      const css = readFileSync(path, 'utf8');
      const [, dark] = /^\[data-theme="dark"\] (\{[^}]*\})/m.exec(css) ?? [];
      if (!dark) throw new Error(`${path} has no dark design`);
      const rule = `@media (prefers-color-scheme: dark) { :root:where(:not([data-theme])) ${dark} }`;
      const shown = css.replaceAll('font-display: block', 'font-display: swap');
      return { contents: `${shown}\n${rule}`, loader: 'css' };
    });
  },
};

export async function buildWeb(target = WEB_PAGES): Promise<string> {
  takeList(target);
  rmSync(target, { recursive: true, force: true });
  mkdirSync(target, { recursive: true });
  const built = await Promise.all(
    [...PAGES, CONSOLE_SIGN_IN, GUIDE, ABOUT].map(async (page) =>
      build({
        ...PAGE_SETTINGS,
        entryPoints: [`${page}.ts`, ...(page === CONSOLE_SIGN_IN ? [] : [`${page}.css`])],
        entryNames: '[name]',
        outdir: target,
        metafile: true,
        plugins: [await textsOf(`${page}.ts`), atOnce],
      }),
    ),
  );
  const inputs = Object.assign({}, ...built.map(({ metafile }) => metafile.inputs));
  writeFileSync(join(target, 'licences.txt'), licencesOf({ inputs }));
  for (const page of [...PAGES, CONSOLE_SIGN_IN]) {
    const document = readFileSync(`${page}.html`, 'utf8').replace('<!-- without scripts -->', withoutScripts());
    writeFileSync(join(target, `${basename(page)}.html`), withDrawings(document));
  }
  for (const language of LANGUAGES) {
    writeFileSync(join(target, guideFile(language)), withDrawings(guidePage(language)));
    for (const words of [HOME, IMPRINT, PRIVACY, DOWNLOADS, JOIN, SUPPORT]) {
      writeFileSync(join(target, pageFile(words.page, language)), withDrawings(aboutPage(words, language)));
    }
  }
  writeFileSync(join(target, 'guide-topics.css'), topicStyles());
  cpSync('app/desktop/icons/icon.png', join(target, 'icon.png'));
  writeList(target);
  return target;
}
