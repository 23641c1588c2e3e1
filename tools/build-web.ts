// Builds the pages for people's own browsers into `build/web`, laid out as the server shows them. Each page has one
// script and one style sheet: some are opened where nothing else may load.
import { cpSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { build } from 'esbuild';
import { licencesOf } from './licences.ts';
import { markupWithDrawings, PAGE_SETTINGS } from './page-settings.ts';

const PAGES = ['app/web/account/konto'];

export const WEB_PAGES = 'build/web';

export async function buildWeb(target = WEB_PAGES): Promise<string> {
  rmSync(target, { recursive: true, force: true });
  mkdirSync(target, { recursive: true });
  const { metafile } = await build({
    ...PAGE_SETTINGS,
    entryPoints: PAGES.flatMap((page) => [`${page}.ts`, `${page}.css`]),
    entryNames: '[name]',
    outdir: target,
    metafile: true,
  });
  writeFileSync(join(target, 'licences.txt'), licencesOf(metafile));
  for (const page of PAGES) writeFileSync(join(target, `${basename(page)}.html`), markupWithDrawings(`${page}.html`));
  cpSync('app/desktop/icons/icon.png', join(target, 'icon.png'));
  return target;
}
