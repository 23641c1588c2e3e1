// All that the server knows of Second Layers.
import type { Ground } from '../endpoint.ts';
import { type Comments, openComments } from './comments.ts';
import { type Contents, openContents } from './contents.ts';
import { type Files, openFiles } from './files.ts';
import { type Keepsakes, openKeepsakes } from './keepsakes.ts';
import { type Notices, openNotices } from './notifications.ts';
import { type LayerPages, openLayerPages } from './pages.ts';
import { openPreferences, type Preferences } from './preferences.ts';
import { createPresence, type Presence } from './presence.ts';
import { openRatings, type Ratings } from './ratings.ts';
import { openReviews, type Reviews } from './reviews.ts';
import { growLayers } from './tables.ts';
import { openWordIndex, type WordIndex } from './word-index.ts';

export interface LayerStore {
  readonly pages: LayerPages;
  readonly contents: Contents;
  readonly comments: Comments;
  readonly files: Files;
  readonly keepsakes: Keepsakes;
  readonly preferences: Preferences;
  readonly presence: Presence;
  readonly ratings: Ratings;
  readonly reviews: Reviews;
  readonly notices: Notices;
  readonly words: WordIndex;
}

export function openLayerStore(
  ground: Pick<Ground, 'database' | 'clock' | 'accounts' | 'blocks' | 'folder' | 'membership'>,
): LayerStore {
  growLayers(ground.database);
  const preferences = openPreferences(ground);
  const presence = createPresence(preferences, ground.clock);
  const comments = openComments(ground);
  const files = openFiles(ground);
  const pages = openLayerPages(ground);
  const contents = openContents(ground);
  const ratings = openRatings(ground);
  const notices = openNotices(ground, preferences);
  // All else leaves with the account's own row.
  ground.accounts.whenRemoved((id) => {
    comments.forget(id);
    ratings.forget(id);
    return () => {
      presence.forget(id);
      files.tidy().catch(console.error);
    };
  });
  ground.accounts.whenSignedOut(presence.signedOut);
  return {
    pages,
    contents,
    ratings,
    notices,
    reviews: openReviews(ground, { pages, contents, notices }),
    comments,
    files,
    keepsakes: openKeepsakes(ground),
    preferences,
    presence,
    words: openWordIndex(ground.database),
  };
}
