// What search engines read of the home page. Operators may set it in the console: the server puts it in.
import { escaped } from '../shared/escaped.ts';
import { pageAddress } from '../shared/site-pages.ts';
import { LANGUAGES, type Language } from '../shared/texts/language.ts';

export function homeHead(language: Language, title: string, description: string): string {
  const set = (name: string, usual: string) =>
    `<!-- ${name}_${language}? -->{text}<!-- else -->${escaped(usual)}<!-- end -->`;
  const others = LANGUAGES.map(
    (each) => `<link rel="alternate" hreflang="${each}" href="${pageAddress('index', each)}">`,
  );
  return `<title>${set('title', `Tivora · ${title}`)}</title>
<meta name="description" content="${set('description', description)}">
<!-- keywords_${language}? --><meta name="keywords" content="{text}"><!-- else --><!-- end -->
<link rel="canonical" href="${pageAddress('index', language)}">
${others.join('\n')}`;
}
