// The page to which links in mails to many lead. Mail programs open links by themselves: only the button ends anything.
import type { Text } from '../app/shared/texts/sources.ts';
import type { Endpoint } from './endpoint.ts';
import { languageAsked } from './language-asked.ts';
import { sayIn, sitePage } from './written-page.ts';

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
  return {
    path,
    limit: 1024,
    answer({ method, url, headers }) {
      const language = languageAsked(headers['accept-language']);
      const say = sayIn(language);
      const page = (text: Text, form = '', status = 200) =>
        sitePage(language, say(heading), `<p class="lead">${say(text)}</p>${form}`, { status });
      const key = url.searchParams.get('key') ?? '';
      const stopped = isStopped(key);
      if (stopped === undefined) return page('Dieser Link gilt nicht.', '', 404);
      if (method === 'POST') stop(key);
      return method === 'POST' || stopped
        ? page(done)
        : page(question, `<form method="post"><button class="btn main">${say(button)}</button></form>`);
    },
  };
}
