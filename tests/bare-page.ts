// A module on a page that has nothing else: it may run on any page, and asks for none of ours.
//   const { page, close } = await openBarePage(`export * from './app/page/…'`)      its exports: `globalThis.module`
import { build } from 'esbuild';
import type { Page } from 'playwright-core';
import { openBrowser } from './browser.ts';
import { patient } from './waiting.ts';

export async function openBarePage(code: string): Promise<{ readonly page: Page; close(): Promise<void> }> {
  const { outputFiles } = await build({
    stdin: { contents: code, resolveDir: process.cwd(), loader: 'ts' },
    bundle: true,
    write: false,
    format: 'iife',
    globalName: 'module',
    target: 'chrome120',
  });
  const browser = await openBrowser();
  const page = patient(await browser.newPage());
  await page.setContent('<!doctype html><html lang="de"><title>Leer</title><body><button>Davor</button></body></html>');
  await page.addScriptTag({ content: outputFiles[0]?.text ?? '' });
  return { page, close: () => browser.close() };
}
