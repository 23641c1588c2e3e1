// What operators want search engines to read, as the home page is told, and whether it says so.
import { object, picklist } from 'valibot';
import {
  type InspectedPage,
  NETWORKS,
  PURPOSE_LENGTH,
  SEO_LENGTHS,
  type SeoLanguageEntry,
} from '../../app/shared/console/discovery-actions.ts';
import { pageAddress, pageFile } from '../../app/shared/site-pages.ts';
import { inEachLanguage, LANGUAGES, type Language } from '../../app/shared/texts/language.ts';
import type { Ground } from '../endpoint.ts';
import { text } from '../schemas.ts';
import type { Settings } from '../settings.ts';

export const LANGUAGE_SCHEMA = object({
  keywords: text(SEO_LENGTHS.keywords),
  title: text(SEO_LENGTHS.title),
  description: text(SEO_LENGTHS.description),
});
/** Settings that are switched off for good have no place in the plan. */
export const PLAN_SCHEMA = object({
  purpose: text(PURPOSE_LENGTH),
  network: picklist(Object.keys(NETWORKS) as (keyof typeof NETWORKS)[]),
});
const EMPTY: SeoLanguageEntry = { keywords: '', title: '', description: '' };

export const discoveryOf = (settings: Settings) =>
  settings.of('site-discovery', object({ ...inEachLanguage(() => LANGUAGE_SCHEMA), blockchain: PLAN_SCHEMA }), {
    ...inEachLanguage(() => EMPTY),
    blockchain: { purpose: '', network: 'undecided' },
  });

/** Values for `web-pages.ts`: "title_de" and so on, each where somebody wrote one. */
export function discoveryOnPages(settings: Settings) {
  const discovery = discoveryOf(settings);
  const seoTextOf = (language: Language, name: keyof SeoLanguageEntry) => () => {
    const written = discovery.now().values[language][name].trim();
    return written ? { text: written } : undefined;
  };
  return Object.fromEntries(
    LANGUAGES.flatMap((language) =>
      (['keywords', 'title', 'description'] as const).map((name) => [`${name}_${language}`, seoTextOf(language, name)]),
    ),
  );
}

/** Reads the home pages as visitors are sent them. */
export const inspect = (sent: Ground['sitePage']): Promise<InspectedPage[]> =>
  Promise.all(
    LANGUAGES.map(async (language) => {
      const file = pageFile('index', language);
      const page = (await sent?.(`/${file}`)) ?? '';
      const checks = {
        title: /<title>\s*[^\s<]/.test(page),
        description: /<meta name="description" content="\s*[^\s"]/.test(page),
        canonical: page.includes(`<link rel="canonical" href="${pageAddress('index', language)}">`),
        hreflang: LANGUAGES.every((each) => page.includes(`hreflang="${each}" href="${pageAddress('index', each)}">`)),
      };
      const isWhole = Object.values(checks).every(Boolean);
      return { language, file, health: isWhole ? 'ok' : 'attention', checks } as const;
    }),
  );
