// What a public thing is called wherever operators read of it: in lists, in reports, and before something goes.
import type { ShareKind } from '../addresses/share-target.ts';
import { oneDigit } from '../console/formats.ts';
import type { PublicKind } from './public-parts.ts';

export interface CalledThing {
  readonly kind: PublicKind | ShareKind;
  /** The thing's own title; for comments and stars, that of the thing which they are about. */
  readonly title: string;
  /** The mean of one rating's stars. */
  readonly stars?: number | undefined;
  /** The page that a chat message is about. */
  readonly url?: string | undefined;
  readonly isForAll?: boolean;
  /** The name of the person on whose profile a comment stands. */
  readonly whose?: string | undefined;
}

const withTitle = (what: string, title: string) => (title ? `${what} „${title}“` : '');

/** What a thing is called. Empty where it has no name: then it is called by what it is. */
export function nameOfThing({ kind, title, stars, url = '', isForAll = false, whose }: CalledThing): string {
  if (kind === 'chat')
    return isForAll ? 'Alle-Chat' : ['Webseiten-Chat', URL.parse(url)?.hostname].filter(Boolean).join(' · ');
  if (kind === 'comment' || kind === 'profile-comment') {
    const about = withTitle('Kommentar zu', title);
    return whose ? `${about || 'Kommentar zu einem Profilbeitrag'} von @${whose}` : about;
  }
  if (kind === 'rating') {
    return [withTitle('Bewertung von', title) || 'Bewertung', stars && `${oneDigit.format(stars)} ★`]
      .filter(Boolean)
      .join(' · ');
  }
  return kind.startsWith('rating-') ? withTitle('Bewertungen von', title) : title;
}
