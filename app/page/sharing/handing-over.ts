// Where a link goes when somebody shares it: through the app around the page, or by the page's own means.

import { cleanText } from '../../shared/clean-text.ts';
import { UserError } from '../../shared/user-error.ts';
import { t, tAny } from '../texts.ts';

interface Answer {
  readonly ok: boolean;
  readonly error?: string;
}

export interface ShareText {
  readonly url: string;
  readonly title: string;
  readonly includeTitle: boolean;
}

/** The app around the page. */
export interface HostApp {
  open(address: string): Promise<Answer>;
  copy(text: ShareText): Promise<Answer>;
}

/** Finds the app around the page. An ordinary web page has none. */
export type FindApp = () => HostApp | undefined;

const TIMEOUT = 8000;
/** The app refuses a longer title. */
const TITLE_LENGTH = 512;

/** Ends a hand-over that never answers: its button must not rest for ever. */
export async function bounded<Value>(handed: Promise<Value>): Promise<Value> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise<never>((_, reject) => {
    const text = t(
      'Die Übergabe wurde noch nicht bestätigt. Du kannst den Link kopieren oder einen anderen Dienst wählen.',
    );
    timer = setTimeout(() => reject(UserError.of(text)), TIMEOUT);
  });
  return Promise.race([handed, late]).finally(() => clearTimeout(timer));
}

export function checkedLink(url: string): string {
  const link = URL.parse(url);
  if (link?.protocol !== 'https:' || link.username || link.password) {
    throw UserError.of(t('Bitte einen öffentlichen HTTPS-Link teilen.'));
  }
  return link.href;
}

export const shareTitle = (title: string): string => cleanText(title.replace(/\s+/g, ' '), TITLE_LENGTH);

export async function copyText(app: FindApp, link: string, title: string, includeTitle: boolean): Promise<void> {
  const url = checkedLink(link);
  const around = app();
  if (around) {
    const answer = await bounded(around.copy({ url, title: shareTitle(title), includeTitle })).catch(() => undefined);
    if (answer?.ok) return;
  }
  if (!navigator.clipboard) {
    throw UserError.of(
      t('Automatisches Kopieren ist hier nicht verfügbar. Markiere den Link im Feld und kopiere ihn.'),
    );
  }
  await bounded(navigator.clipboard.writeText(includeTitle ? `${title} ${url}` : url));
}

export async function openService(app: HostApp, address: string): Promise<void> {
  const answer = await bounded(app.open(address));
  if (!answer.ok) throw UserError.of(tAny(answer.error || t('Der Dienst konnte nicht geöffnet werden.')));
}
