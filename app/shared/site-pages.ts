// The pages of the web site, which have a document for each language.
import { PRODUCT_HOST } from './build-settings.ts';
import type { Language } from './texts/language.ts';

export const SITE_PAGES = [
  'index',
  'ANLEITUNG',
  'impressum',
  'datenschutz',
  'downloads',
  'mitmachen',
  'unterstuetzen',
] as const;
export type SitePage = (typeof SITE_PAGES)[number];

export const pageFile = (page: SitePage, language: Language): string =>
  language === 'de' ? `${page}.html` : `${page}.${language}.html`;

export const pageAddress = (page: SitePage, language: Language): string =>
  `https://${PRODUCT_HOST}/${pageFile(page, language)}`;

const GERMAN = new RegExp(`/(${SITE_PAGES.join('|')})\\.html(?=#|$)`);
/** Operators name a page by its German address, for readers of all languages. */
export const pageFor = (language: Language, address: string): string =>
  address.replace(GERMAN, (_, page: SitePage) => `/${pageFile(page, language)}`);

/**
 * Where all invitations lead, whatever their reader speaks: the reader's language decides there, until somebody
 * chooses.
 */
export const INVITED: SitePage = 'mitmachen';
export const CHOSEN = 'lang';

/** The account page is one for all languages: it speaks the one in its address, unless its reader has chosen another. */
export const accountPage = (language: Language): string => `https://${PRODUCT_HOST}/konto.html?${CHOSEN}=${language}`;

/** The guide has the same file names beside the app. */
export const guideFile = (language: Language): string => pageFile('ANLEITUNG', language);
