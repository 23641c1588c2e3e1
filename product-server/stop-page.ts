// Where the links in mails to many lead. Mail programs open links by themselves: only the button ends anything.
import { catalogue } from '../app/shared/texts/catalog.ts';
import { type Language, translate } from '../app/shared/texts/language.ts';
import type { Text } from '../app/shared/texts/sources.ts';
import type { Endpoint, Reply } from './endpoint.ts';
import { languageAsked } from './language-asked.ts';

interface StopPage {
  readonly path: string;
  readonly heading: Text;
  /** Whether the key's owner gets no such mails any more; nothing for a wrong key. */
  isStopped(key: string): boolean | undefined;
  stop(key: string): void;
  readonly question: Text;
  readonly button: Text;
  readonly done: Text;
}

export function stopPage({ path, heading, isStopped, stop, question, button, done }: StopPage): Endpoint {
  const page = (language: Language, text: Text, press?: Text): Reply => {
    const say = (words: Text) => translate(words, language, catalogue);
    const form = press ? `<form method="post"><button>${say(press)}</button></form>` : '';
    return {
      headers: { 'Content-Type': 'text/html; charset=utf-8', 'Referrer-Policy': 'no-referrer' },
      body: `<!doctype html><html lang="${language}"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>Tivora · ${say(heading)}</title><h1>${say(heading)}</h1><p>${say(text)}</p>${form}</html>`,
    };
  };
  return {
    path,
    limit: 1024,
    answer({ method, url, headers }) {
      const language = languageAsked(headers['accept-language'], 'de');
      const key = url.searchParams.get('key') ?? '';
      const stopped = isStopped(key);
      if (stopped === undefined) return { ...page(language, 'Dieser Link gilt nicht.'), status: 404 };
      if (method === 'POST') stop(key);
      return method === 'POST' || stopped ? page(language, done) : page(language, question, button);
    },
  };
}
