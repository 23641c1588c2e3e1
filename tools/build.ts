// Builds the pages of the windows into `build/pages`, laid out as an installed app and an interface bundle are.
import { cpSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { build } from 'esbuild';
import { buildExtension } from './build-extension.ts';
import { licencesOf } from './licences.ts';

const SOURCE = 'app/desktop/ui';
const KIT = 'app/shared/page/kit';
/** Each page is a document, its script and its style sheet, all of one name. */
const PAGES = ['index', 'layer-window', 'layer-embed'];
/** Script and style sheet alone, for a page that wants them. */
const PARTS = ['latency-chart'];

export async function buildPages(target = 'build/pages'): Promise<string> {
  const folder = join(target, 'desktop/ui');
  rmSync(target, { recursive: true, force: true });
  const { metafile } = await build({
    entryPoints: [...PAGES, ...PARTS].flatMap((page) => [join(SOURCE, `${page}.ts`), join(SOURCE, `${page}.css`)]),
    inject: ['app/extensions/older-browsers.ts'],
    outdir: folder,
    outbase: SOURCE,
    bundle: true,
    splitting: true,
    format: 'esm',
    target: 'chrome120',
    minify: true,
    charset: 'utf8',
    chunkNames: 'chunks/[name]-[hash]',
    assetNames: 'assets/[name]-[hash]',
    loader: { '.woff2': 'file', '.svg': 'file' },
    metafile: true,
    logLevel: 'warning',
  });
  mkdirSync(join(folder, 'vendor'), { recursive: true });
  writeFileSync(join(folder, 'vendor/licences.txt'), licencesOf(metafile));
  const drawings = ['icons', 'scenes']
    .map((name) => readFileSync(join(KIT, `${name}.svg`), 'utf8'))
    .map((svg) => svg.replace('<svg ', '<svg class="sprite" aria-hidden="true" '))
    .join('');
  for (const page of PAGES) {
    const markup = readFileSync(join(SOURCE, `${page}.html`), 'utf8');
    writeFileSync(join(folder, `${page}.html`), markup.replace('<!-- drawings -->', drawings));
  }
  for (const icon of ['icon.png', 'window-icon.png'])
    cpSync(`app/desktop/icons/${icon}`, join(target, 'desktop', icon));
  return target;
}

if (import.meta.main) {
  const [pages, extension] = await Promise.all([buildPages(), buildExtension()]);
  console.log(`Pages built in ${pages}, the browser extension in ${extension}`);
}
