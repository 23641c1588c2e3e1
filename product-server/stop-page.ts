// Where the links in mails to many lead. Mail programs open links by themselves: only the button ends anything.
import type { Endpoint, Reply } from './endpoint.ts';

interface StopPage {
  readonly path: string;
  readonly heading: string;
  /** Whether the key's owner gets no such mails any more; nothing for a wrong key. */
  isStopped(key: string): boolean | undefined;
  stop(key: string): void;
  readonly question: string;
  readonly button: string;
  readonly done: string;
}

export function stopPage({ path, heading, isStopped, stop, question, button, done }: StopPage): Endpoint {
  const page = (text: string, form = ''): Reply => ({
    headers: { 'Content-Type': 'text/html; charset=utf-8', 'Referrer-Policy': 'no-referrer' },
    body: `<!doctype html><html lang="de"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>Tivora · ${heading}</title><h1>${heading}</h1><p>${text}</p>${form}</html>`,
  });
  return {
    path,
    limit: 1024,
    answer({ method, url }) {
      const key = url.searchParams.get('key') ?? '';
      const stopped = isStopped(key);
      if (stopped === undefined) return { ...page('Dieser Link gilt nicht.'), status: 404 };
      if (method === 'POST') stop(key);
      return method === 'POST' || stopped
        ? page(done)
        : page(question, `<form method="post"><button>${button}</button></form>`);
    },
  };
}
