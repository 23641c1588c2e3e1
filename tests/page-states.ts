// States of the web pages, as a build leaves them:
//   const site = layPages({ 'konto.html': '<h1>Konto</h1>' });   what the server's start brings, in `site.pages`
//   site.build({ 'konto.html': '<h1>Dein Konto</h1>' });         the next state, beside them
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { takeList, writeList } from '../product-server/publishing/file-list.ts';
import { temporary } from './temporary.ts';

export type Files = Readonly<Record<string, string>>;

export function lay(folder: string, files: Files): string {
  mkdirSync(folder, { recursive: true });
  takeList(folder);
  rmSync(folder, { recursive: true });
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), text);
  }
  writeList(folder);
  return folder;
}

export function layPages(files: Files): {
  readonly pages: string;
  readonly candidate: string;
  build(changes: Files): void;
} {
  const all = temporary();
  const [pages, candidate] = [join(all, 'web'), join(all, 'candidate')];
  lay(pages, files);
  return { pages, candidate, build: (changes) => void lay(candidate, { ...files, ...changes }) };
}
