// Builds the pages of the windows into `build/pages`, laid out as an installed app and an interface bundle are.
import { cpSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { build } from 'esbuild';
import { buildExtension } from './build-extension.ts';
import { buildWeb } from './build-web.ts';
import { licencesOf } from './licences.ts';
import { PAGE_SETTINGS, withDrawings } from './page-settings.ts';

const SOURCE = 'app/desktop/ui';
/** Each page is a document, its script and its style sheet, all of one name. */
const PAGES = ['index', 'layer-window', 'layer-embed', 'repair-window'];
/** Script and style sheet alone, for a page that wants them. */
const PARTS = ['latency-chart'];
/** What loads when somebody first asks for it; its styles are the page's. */
const LATER = ['feedback', 'help-assistant'];

export async function buildPages(target = 'build/pages'): Promise<string> {
  const folder = join(target, 'desktop/ui');
  rmSync(target, { recursive: true, force: true });
  const { metafile } = await build({
    ...PAGE_SETTINGS,
    entryPoints: [
      ...[...PAGES, ...PARTS].flatMap((page) => [join(SOURCE, `${page}.ts`), join(SOURCE, `${page}.css`)]),
      ...LATER.map((script) => join(SOURCE, `${script}.ts`)),
    ],
    outdir: folder,
    outbase: SOURCE,
    splitting: true,
    chunkNames: 'chunks/[name]-[hash]',
    metafile: true,
  });
  mkdirSync(join(folder, 'vendor'), { recursive: true });
  writeFileSync(join(folder, 'vendor/licences.txt'), licencesOf(metafile));
  for (const page of PAGES)
    writeFileSync(join(folder, `${page}.html`), withDrawings(readFileSync(join(SOURCE, `${page}.html`), 'utf8')));
  for (const icon of ['icon.png', 'window-icon.png'])
    cpSync(`app/desktop/icons/${icon}`, join(target, 'desktop', icon));
  return target;
}

if (import.meta.main) {
  const [pages, web, extension] = await Promise.all([buildPages(), buildWeb(), buildExtension()]);
  console.log(`Pages built in ${pages} and ${web}, the browser extension in ${extension}`);
}
