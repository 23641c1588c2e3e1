// What we ask of the pages for people's own browsers, looked for in their files.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { pageFile, SITE_PAGES } from '../../app/shared/site-pages.ts';
import { LANGUAGES } from '../../app/shared/texts/language.ts';
import type { FileList } from './file-list.ts';
import { linksIn, loadedBy, loadedElsewhere } from './page-links.ts';

/** In bytes: how much a page may weigh with all that it loads. */
const HEAVIEST = 500_000;

/** These pages have a document for each language, which is whole without any script. */
const DOCUMENTS = SITE_PAGES.flatMap((page) => LANGUAGES.map((each) => pageFile(page, each)));

/** At these addresses, the server itself answers. */
const ANSWERED = /^(?:|app\/|control-room\/|public-share\.php|vertrag-kuendigen\.php)$/;

export type Requirement = 'words' | 'links' | 'own' | 'light';

export interface PageAudit {
  /** The pages that were read. */
  readonly pages: readonly string[];
  /** Where the pages don't keep to a requirement: the file, and what is wrong there. */
  readonly unmet: Readonly<Record<Requirement, readonly string[]>>;
}

/** Comments hold what the server may put in instead. */
const COMMENTS = /<!--.*?-->/g;
const HEAD = [/<title>\s*[^<\s]/, /<meta name="description" content="\s*[^"\s]/];

export function auditOf(folder: string, files: FileList): PageAudit {
  const names = Object.keys(files).filter((file) => /\.(?:html|css)$/.test(file));
  const texts = new Map(names.map((file) => [file, readFileSync(join(folder, file), 'utf8')]));
  const pages = names.filter((file) => file.endsWith('.html'));
  const textOf = (file: string) => texts.get(file) ?? '';

  const isThere = ({ path, part }: { readonly path: string; readonly part: string }) => {
    if (!files[path]) return ANSWERED.test(path);
    return !part || !DOCUMENTS.includes(path) || textOf(path).includes(`id="${part}"`);
  };
  function weightOf(page: string): number {
    const loaded = new Set([page]);
    // Files that join the set meanwhile are looked at, too.
    for (const file of loaded) for (const each of loadedBy(file, textOf(file))) loaded.add(each);
    return [...loaded].reduce((sum, file) => sum + (files[file]?.size ?? 0), 0);
  }
  return {
    pages,
    unmet: {
      words: DOCUMENTS.filter((page) => !HEAD.every((part) => part.test(textOf(page).replace(COMMENTS, '')))),
      links: pages.flatMap((page) => {
        const lost = linksIn(page, textOf(page)).filter((link) => !isThere(link));
        return [...new Set(lost.map(({ path, part }) => `${page} → ${path}${part && `#${part}`}`))];
      }),
      own: names.flatMap((file) => loadedElsewhere(file, textOf(file)).map((address) => `${file} → ${address}`)),
      light: pages.flatMap((page) => {
        const weight = weightOf(page);
        return weight > HEAVIEST ? `${page} (${Math.ceil(weight / 1000)} KB)` : [];
      }),
    },
  };
}
