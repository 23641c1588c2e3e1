// Builds the pages of the windows into `build/pages`, laid out as an installed app and an interface bundle are.
import { cpSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { build } from 'esbuild';
import { buildExtension } from './build-extension.ts';
import { buildWeb, CANDIDATE } from './build-web.ts';
import { licencesOf } from './licences.ts';
import { PAGE_SETTINGS, withDrawings } from './page-settings.ts';
import { noCatalogue, wholeCatalogue } from './page-texts.ts';

const SOURCE = 'app/desktop/ui';
/** Each page is a document, its script and its style sheet, all of one name. */
const PAGES = ['index', 'layer-window', 'layer-embed', 'repair-window'];
/** These parts are only a script and a style sheet, for a page that wants them. */
const PARTS = ['latency-chart'];
/** Scripts that load when somebody first asks for them. Their styles are the page's. */
const LATER = ['feedback', 'help-assistant'];

/** The Control Room, whose server shows the very same files. It loads nothing of the app's own pages. */
const CONSOLE = join(SOURCE, 'admin');

const together = { outbase: SOURCE, splitting: true, chunkNames: 'chunks/[name]-[hash]', metafile: true } as const;

const buildConsole = (folder: string) =>
  build({
    ...PAGE_SETTINGS,
    ...together,
    entryPoints: [`${CONSOLE}.ts`, `${CONSOLE}.css`],
    outdir: folder,
    plugins: [noCatalogue],
  });

export const APP_PAGES = 'build/pages';

export async function buildPages(target = APP_PAGES): Promise<string> {
  const folder = join(target, 'desktop/ui');
  rmSync(target, { recursive: true, force: true });
  const built = await Promise.all([
    build({
      ...PAGE_SETTINGS,
      ...together,
      entryPoints: [
        ...[...PAGES, ...PARTS].flatMap((page) => [join(SOURCE, `${page}.ts`), join(SOURCE, `${page}.css`)]),
        ...LATER.map((script) => join(SOURCE, `${script}.ts`)),
      ],
      outdir: folder,
      plugins: [wholeCatalogue],
    }),
    buildConsole(folder),
  ]);
  const inputs = Object.assign({}, ...built.map(({ metafile }) => metafile.inputs));
  mkdirSync(join(folder, 'vendor'), { recursive: true });
  writeFileSync(join(folder, 'vendor/licences.txt'), licencesOf({ inputs }));
  writeFileSync(
    join(folder, 'admin.html'),
    withDrawings(readFileSync(`${CONSOLE}.html`, 'utf8'), [join(SOURCE, 'console/signs.svg')]),
  );
  for (const page of PAGES)
    writeFileSync(join(folder, `${page}.html`), withDrawings(readFileSync(join(SOURCE, `${page}.html`), 'utf8')));
  for (const icon of ['icon.png', 'window-icon.png'])
    cpSync(`app/desktop/icons/${icon}`, join(target, 'desktop', icon));
  return target;
}

/** `--candidate`: the pages for people's own browsers alone, to be looked at and published in the Control Room. */
if (import.meta.main && process.argv.includes('--candidate')) {
  console.log(`The next state of the web pages is built in ${await buildWeb(CANDIDATE)}`);
} else if (import.meta.main) {
  const [pages, web, extension] = await Promise.all([buildPages(), buildWeb(), buildExtension()]);
  console.log(`Pages built in ${pages} and ${web}, the browser extension in ${extension}`);
}
