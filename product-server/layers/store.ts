// All that the server knows of Second Layers.
import type { Ground } from '../endpoint.ts';
import { renewWords } from '../renew-words.ts';
import { type Comments, openComments } from './comments.ts';
import { type Contents, openContents } from './contents.ts';
import { type Files, openFiles } from './files.ts';
import { type Keepsakes, openKeepsakes } from './keepsakes.ts';
import { type Notifications, openNotifications } from './notifications.ts';
import { type LayerPages, openLayerPages } from './pages.ts';
import { openPreferences, type Preferences } from './preferences.ts';
import { createPresence, type Presence } from './presence.ts';
import { openRatings, type Ratings } from './ratings.ts';
import { openReviews, type Reviews } from './reviews.ts';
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
  readonly notifications: Notifications;
  readonly words: WordIndex;
}

export function openLayerStore(
  ground: Pick<Ground, 'database' | 'clock' | 'accounts' | 'blockedPeople' | 'folder' | 'membership' | 'pause'>,
): LayerStore {
  const preferences = openPreferences(ground);
  const presence = createPresence(preferences, ground.clock);
  const comments = openComments(ground);
  const files = openFiles(ground);
  const pages = openLayerPages(ground);
  const contents = openContents(ground);
  const ratings = openRatings(ground);
  const notifications = openNotifications(ground, preferences);
  // All else of an account leaves with its own row.
  ground.accounts.whenRemoved((id) => {
    comments.forget(id);
    ratings.forget(id);
    return () => {
      presence.forget(id);
      files.cleanUp().catch(console.error);
    };
  });
  ground.accounts.whenSignedOut(presence.signedOut);
  renewWords(ground.database, 'layer_words', 'layer_words_from');
  return {
    pages,
    contents,
    ratings,
    notifications,
    reviews: openReviews(ground, { pages, contents, notifications }),
    comments,
    files,
    keepsakes: openKeepsakes(ground),
    preferences,
    presence,
    words: openWordIndex(ground.database),
  };
}
