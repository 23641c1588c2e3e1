// The pages that members keep: their part of the Second Layer endpoint.
import { boolean, custom, maxLength, object, picklist, pipe, string } from 'valibot';
import { LONGEST_ADDRESS } from '../../app/shared/addresses/address-text.ts';
import { cleanText } from '../../app/shared/clean-text.ts';
import { isRecord } from '../../app/shared/is-record.ts';
import { FAVOURITE_KINDS } from '../../app/shared/pages/account-favourites.ts';
import type { PAGES_ACTIONS, PagesActions } from '../../app/shared/pages/pages-actions.ts';
import type { SavedPagesDocument } from '../../app/shared/pages/saved-pages.ts';
import type { Answers } from '../actions.ts';
import type { Ground } from '../endpoint.ts';
import { TOO_MUCH_WRITTEN } from '../rate-limits.ts';
import { openFavourites } from './favourites.ts';
import { openSavedPages } from './saved-pages.ts';

const TITLE_LENGTH = 300;

export function pagesAnswers(ground: Ground): Answers<PagesActions, typeof PAGES_ACTIONS> {
  const pages = openSavedPages(ground);
  const favourites = openFavourites(ground);
  return {
    'saved-pages': { takes: object({}), run: (_, { member }) => pages.of(member.id) },
    'saved-pages-save': {
      // Whatever the document holds becomes a sound one.
      takes: object({ document: custom<SavedPagesDocument>(isRecord), expectedRevision: string() }),
      run: ({ document, expectedRevision }, { member, owner }) =>
        pages.save(member.id, document, expectedRevision, owner),
    },
    favorites: { takes: object({}), run: async (_, { member }) => ({ items: await favourites.of(member.id) }) },
    'favorite-set': {
      takes: object({
        kind: picklist(FAVOURITE_KINDS),
        url: pipe(string(), maxLength(LONGEST_ADDRESS)),
        title: string(),
        value: boolean(),
      }),
      run({ kind, url, title, value }, { member, owner }) {
        const favourite = { kind, url, title: cleanText(title, TITLE_LENGTH) };
        ground.written.keep(owner, TOO_MUCH_WRITTEN, value ? url.length + title.length : 0, () =>
          favourites.set(member.id, favourite, value),
        );
        return {};
      },
    },
  };
}
