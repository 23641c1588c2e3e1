// How every page is built, in the app's windows and elsewhere.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { BuildOptions } from 'esbuild';

const KIT = 'app/page/kit';

export const PAGE_SETTINGS = {
  inject: ['app/extensions/older-browsers.ts'],
  bundle: true,
  format: 'esm',
  target: 'chrome120',
  minify: true,
  charset: 'utf8',
  assetNames: 'assets/[name]-[hash]',
  loader: { '.woff2': 'file', '.svg': 'file' },
  logLevel: 'warning',
} as const satisfies BuildOptions;

/** A page's document, with the signs that it draws: the kit's, and those in further files. */
export function withDrawings(markup: string, further: readonly string[] = []): string {
  const drawings = [join(KIT, 'icons.svg'), join(KIT, 'scenes.svg'), ...further]
    .map((file) => readFileSync(file, 'utf8'))
    .map((svg) => svg.replace('<svg ', '<svg class="sprite" aria-hidden="true" '))
    .join('');
  return markup.replace('<!-- drawings -->', drawings);
}
