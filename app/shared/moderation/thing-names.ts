// What a public thing is called wherever operators read of it: in lists, in reports, and before something goes.
import type { ShareKind } from '../addresses/share-target.ts';
import { oneDigit } from '../console/formats.ts';
import type { PublicKind } from './public-parts.ts';

export interface CalledThing {
  readonly kind: PublicKind | ShareKind;
  /** Its own; of comments and stars, that of the thing which they are about. */
  readonly title: string;
  /** Of one rating: their mean. */
  readonly stars?: number | undefined;
  /** Of a chat message: the page that it is about. */
  readonly url?: string | undefined;
  readonly isForAll?: boolean;
  /** Of a comment on somebody's profile: their username. */
  readonly whose?: string | undefined;
}

const withTitle = (what: string, title: string) => (title ? `${what} „${title}“` : '');

/** Empty where it has no name: then it is called by what it is. */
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
