// What a member reads about levels: the own standing, the way up, and what they chose for themselves.

import type { Audience } from '../people/profile.ts';
import type { Text } from '../texts/sources.ts';
import { type FeatureId, featureOf, type LevelAccess, mayUse, OPEN } from './features.ts';
import {
  benefitsOf,
  groupOf,
  LEVEL_GROUPS,
  LEVEL_NAMES,
  type LevelBenefits,
  type LevelGroup,
  type LevelStanding,
  pointsFor,
  standingAt,
} from './levels.ts';
import { FIRST_WEIGHTS, type PointsRule, rulesWith, type Weights } from './points.ts';

export const LABEL_LENGTH = 60;
export const SHOWCASE_URL_LENGTH = 2000;
export const SHOWCASE_NOTE_LENGTH = 240;

/** Members are the kind and the layer of favourites, with a colon between them. */
export interface FavouriteCollection {
  readonly label: string;
  readonly members: readonly string[];
}

export interface ShowcasePlace {
  readonly label: string;
  readonly url: string;
  readonly note: string;
  readonly audience: Audience;
}

/** What a profile shows of its member's rise, as far as the reader may see it. */
export interface Rewards {
  /** The name of a level that the member chose; without one, the own level tells enough. */
  readonly title?: string;
  readonly showcase: readonly Omit<ShowcasePlace, 'audience'>[];
}

export interface LevelSettings {
  /** The level whose name the member chose. Null rises with the member. */
  readonly title: number | null;
  readonly mail: boolean;
  readonly publicMilestones: boolean;
  readonly collections: readonly FavouriteCollection[];
  readonly showcase: readonly ShowcasePlace[];
}

export interface LevelEntry {
  readonly level: number;
  readonly name: string;
  readonly minimum: number;
  readonly benefits: LevelBenefits;
}

export interface Roadmap {
  readonly groups: readonly (LevelGroup & {
    readonly minimum: number;
    readonly current: boolean;
    readonly reached: boolean;
  })[];
  readonly features: readonly { readonly label: string; readonly enabled: boolean }[];
}

export interface LevelDetails extends LevelStanding {
  readonly today: number;
  readonly levels: readonly LevelEntry[];
  readonly rules: readonly PointsRule[];
  readonly roadmap: Roadmap;
}

export interface LevelGuide {
  readonly progress: LevelDetails;
  readonly workActivityRules: readonly PointsRule[];
}

/** The level on a profile. Without an account, its guide tells how to begin. */
export interface LevelProgress extends LevelStanding {
  readonly guide?: LevelGuide;
}

export interface XpState extends LevelGuide {
  readonly settings: LevelSettings;
  readonly benefits: LevelBenefits;
  /** The levels that were reached, and aren't confirmed yet. */
  readonly pending: readonly number[];
  readonly workRules: boolean;
  /** Times are Unix seconds. */
  readonly work: readonly { readonly created: number; readonly points: number; readonly note: string }[];
}

/**
 * All functions in the order in which people read them. Those that levels may lock are named, all others have their
 * words.
 */
const ROADMAP: readonly (FeatureId | { readonly label: Text; readonly reached?: keyof LevelBenefits })[] = [
  { label: 'Lesen, suchen und Profile ansehen' },
  'page-chats',
  'community-chat',
  'private-chats',
  'groups',
  'posts',
  'comments',
  'shares',
  'timeline',
  'friends',
  'favourites',
  { label: 'Gefällt mir und hilfreiche Beiträge' },
  'photos',
  'videos',
  'files',
  'rate-pages',
  'rate-posts',
  'rate-people',
  { label: 'Eigene Favoritensammlungen (erreichte Anzahl)', reached: 'collections' },
  { label: 'Profil-Schaufenster (erreichte Anzahl)', reached: 'showcase' },
  { label: 'Melden, blockieren und Einspruch einlegen' },
  { label: 'Anmeldung, Datenschutz und Kontoverwaltung' },
  { label: 'Eigene Inhalte bearbeiten oder löschen' },
];

export function guideAt(
  points: number,
  today = 0,
  weights: Weights = FIRST_WEIGHTS,
  access: LevelAccess = OPEN,
): LevelGuide {
  const { rules, work } = rulesWith(weights);
  const standing = standingAt(points);
  const { level } = standing;
  const benefits = benefitsOf(level);
  return {
    progress: {
      ...standing,
      today,
      levels: LEVEL_NAMES.map((name, level) => ({
        level,
        name,
        minimum: pointsFor(level),
        benefits: benefitsOf(level),
      })),
      rules,
      roadmap: {
        groups: LEVEL_GROUPS.map((group) => ({
          ...group,
          minimum: pointsFor(group.from),
          current: group === groupOf(level),
          reached: level >= group.from,
        })),
        features: ROADMAP.map((feature) =>
          typeof feature === 'string'
            ? { label: featureOf(feature).label, enabled: mayUse(access, level, feature) }
            : { label: feature.label, enabled: !feature.reached || benefits[feature.reached] > 0 },
        ),
      },
    },
    workActivityRules: work,
  };
}
