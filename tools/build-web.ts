// Builds the pages for people's own browsers into `build/web`, laid out as the server shows them. Each page has one
// script and one style sheet: some are opened where nothing else may load.
import { cpSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { build } from 'esbuild';
import { guideFile } from '../app/shared/support/guide-file.ts';
import { LANGUAGES } from '../app/shared/texts/language.ts';
import { guidePage, topicStyles } from '../app/web/guide/guide-page.ts';
import { licencesOf } from './licences.ts';
import { PAGE_SETTINGS, withDrawings } from './page-settings.ts';
import { textsOf } from './page-texts.ts';

const PAGES = ['app/web/account/konto'];
/** Its documents are made of what the help knows, too. */
const GUIDE = 'app/web/guide/guide';

export const WEB_PAGES = 'build/web';

export async function buildWeb(target = WEB_PAGES): Promise<string> {
  rmSync(target, { recursive: true, force: true });
  mkdirSync(target, { recursive: true });
  const built = await Promise.all(
    [...PAGES, GUIDE].map(async (page) =>
      build({
        ...PAGE_SETTINGS,
        entryPoints: [`${page}.ts`, `${page}.css`],
        entryNames: '[name]',
        outdir: target,
        metafile: true,
        plugins: [await textsOf(`${page}.ts`)],
      }),
    ),
  );
  const inputs = Object.assign({}, ...built.map(({ metafile }) => metafile.inputs));
  writeFileSync(join(target, 'licences.txt'), licencesOf({ inputs }));
  for (const page of PAGES)
    writeFileSync(join(target, `${basename(page)}.html`), withDrawings(readFileSync(`${page}.html`, 'utf8')));
  for (const language of LANGUAGES) writeFileSync(join(target, guideFile(language)), withDrawings(guidePage(language)));
  writeFileSync(join(target, 'guide-topics.css'), topicStyles());
  cpSync('app/desktop/icons/icon.png', join(target, 'icon.png'));
  return target;
}
