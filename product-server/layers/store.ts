// All that the server knows of Second Layers.
import type { Ground } from '../endpoint.ts';
import { growTables } from '../tables.ts';
import { type Contents, openContents } from './contents.ts';
import { type LayerPages, openLayerPages } from './pages.ts';
import { openPreferences, type Preferences } from './preferences.ts';
import { createPresence, type Presence } from './presence.ts';
import { STEPS } from './tables.ts';

export interface LayerStore {
  readonly pages: LayerPages;
  readonly contents: Contents;
  readonly preferences: Preferences;
  readonly presence: Presence;
}

export function openLayerStore(ground: Pick<Ground, 'database' | 'clock' | 'accounts'>): LayerStore {
  growTables(ground.database, 'layers', STEPS);
  const preferences = openPreferences(ground);
  const presence = createPresence(preferences, ground.clock);
  ground.accounts.whenRemoved((id) => () => presence.forget(id));
  return { pages: openLayerPages(ground), contents: openContents(ground), preferences, presence };
}
