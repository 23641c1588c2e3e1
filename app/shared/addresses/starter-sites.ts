// What a new settings profile begins with.
import { home } from './home.ts';

/** Raised whenever the starter set changes. */
export const STARTER_SITES_VERSION = 1;

export interface StarterPreferences {
  readonly manualPages: { url: string; title: string }[];
  readonly workspaceFavorites: { id: string; url: string; title: string }[];
}

/** A new object each time: profiles keep what they get. */
export const starterPreferences = (): StarterPreferences => ({
  manualPages: [],
  workspaceFavorites: [{ id: home.starterId, url: home.url, title: 'Tivora' }],
});
