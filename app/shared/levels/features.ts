// What levels may open and lock, where owners want that: a row for each, and whether a colour group may use it.
import type { Text } from '../texts/sources.ts';
import { groupOf, LEVEL_GROUPS } from './levels.ts';

interface LevelFeature {
  readonly label: Text;
  /** The level from which the proposal gives it; 0 for what everybody needs. */
  readonly minimum: number;
}

/** Owners' choices are kept by these names: they stay as they are for good. */
const FEATURES = {
  'page-chats': ['Webseiten- und Gesamtchat', 0],
  'community-chat': ['Alle Chats', 0],
  'private-chats': ['Persönliche Chats', 0],
  groups: ['Gruppen erstellen und chatten', 0],
  posts: ['Beiträge und Themen veröffentlichen', 0],
  comments: ['Beiträge und Chronik kommentieren', 0],
  shares: ['Links und Beiträge teilen', 0],
  timeline: ['Profil und Chronik gestalten', 0],
  friends: ['Freundschaften und Einladungen', 0],
  favourites: ['Favoriten und Lesezeichen', 0],
  photos: ['Fotos hochladen und teilen', 4],
  videos: ['Videos hochladen und teilen', 4],
  files: ['Audio und Dateien teilen', 4],
  'rate-pages': ['Webseiten mit Sternen oder Rezension bewerten', 8],
  'rate-posts': ['Beiträge mit Sternen bewerten', 8],
  'rate-people': ['Andere Nutzer bewerten', 8],
} as const satisfies Readonly<Record<string, readonly [Text, number]>>;

export type FeatureId = keyof typeof FEATURES;
export const FEATURE_IDS = Object.keys(FEATURES) as readonly FeatureId[];
export const featureOf = (id: FeatureId): LevelFeature => {
  const [label, minimum] = FEATURES[id];
  return { label, minimum };
};

/** What is open, by colour group, then by function. */
export type LevelMatrix = Readonly<Record<string, Readonly<Record<string, boolean>>>>;
export interface LevelAccess {
  readonly enabled: boolean;
  readonly matrix: LevelMatrix;
}

export const PROPOSAL: LevelMatrix = Object.fromEntries(
  LEVEL_GROUPS.map(({ id, from }) => [
    id,
    Object.fromEntries(FEATURE_IDS.map((feature) => [feature, from >= featureOf(feature).minimum])),
  ]),
);
export const OPEN: LevelAccess = { enabled: false, matrix: PROPOSAL };

/** The one place that decides whether somebody may use a function. Without an account, the level is 0. */
export const mayUse = ({ enabled, matrix }: LevelAccess, level: number, feature: FeatureId): boolean =>
  !enabled || matrix[groupOf(level).id]?.[feature] !== false;
