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

/** A page's document, with the signs that it draws. */
export function withDrawings(markup: string): string {
  const drawings = ['icons', 'scenes']
    .map((name) => readFileSync(join(KIT, `${name}.svg`), 'utf8'))
    .map((svg) => svg.replace('<svg ', '<svg class="sprite" aria-hidden="true" '))
    .join('');
  return markup.replace('<!-- drawings -->', drawings);
}
