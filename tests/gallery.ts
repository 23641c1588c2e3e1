// Opens the page that shows all parts of the kit.
import { readFileSync } from 'node:fs';
import { build } from 'esbuild';
import type { Browser, Page } from 'playwright-core';
import { openBrowser } from './browser.ts';
import { patient } from './waiting.ts';

const GALLERY = 'app/page/gallery/gallery';

export async function openGallery(): Promise<{ browser: Browser; page: Page }> {
  const { outputFiles } = await build({
    entryPoints: [`${GALLERY}.ts`, `${GALLERY}.css`],
    outdir: 'build',
    bundle: true,
    write: false,
    format: 'esm',
    target: 'chrome120',
    loader: { '.woff2': 'dataurl' },
  });
  const [script, style] = outputFiles.map(({ text }) => text);
  const drawings = ['icons', 'scenes'].map((name) => readFileSync(`app/page/kit/${name}.svg`, 'utf8')).join('');
  const browser = await openBrowser();
  const page = patient(await browser.newPage());
  await page.setContent(`<!doctype html><html lang="de" data-theme="light"><title>Teile</title><style>${style}</style>
    <body><div hidden>${drawings}</div><output id="toast" class="toast" popover="manual"></output></body></html>`);
  await page.addScriptTag({ content: script ?? '', type: 'module' });
  await page.waitForSelector('.gallery section');
  return { browser, page };
}
