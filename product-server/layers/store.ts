// All that the server knows of Second Layers.
import type { Ground } from '../endpoint.ts';
import { growTables } from '../tables.ts';
import { type Comments, openComments } from './comments.ts';
import { type Contents, openContents } from './contents.ts';
import { type Files, openFiles } from './files.ts';
import { type Keepsakes, openKeepsakes } from './keepsakes.ts';
import { type LayerPages, openLayerPages } from './pages.ts';
import { openPreferences, type Preferences } from './preferences.ts';
import { createPresence, type Presence } from './presence.ts';
import { STEPS } from './tables.ts';

export interface LayerStore {
  readonly pages: LayerPages;
  readonly contents: Contents;
  readonly comments: Comments;
  readonly files: Files;
  readonly keepsakes: Keepsakes;
  readonly preferences: Preferences;
  readonly presence: Presence;
}

export function openLayerStore(ground: Pick<Ground, 'database' | 'clock' | 'accounts' | 'folder'>): LayerStore {
  growTables(ground.database, 'layers', STEPS);
  const preferences = openPreferences(ground);
  const presence = createPresence(preferences, ground.clock);
  const comments = openComments(ground);
  const files = openFiles(ground);
  // All else leaves with the account's own row.
  ground.accounts.whenRemoved((id) => {
    comments.forget(id);
    return () => {
      presence.forget(id);
      files.tidy().catch(console.error);
    };
  });
  return {
    pages: openLayerPages(ground),
    contents: openContents(ground),
    comments,
    files,
    keepsakes: openKeepsakes(ground),
    preferences,
    presence,
  };
}
