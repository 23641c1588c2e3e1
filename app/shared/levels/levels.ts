// The levels that members rise through, and what each of them brings.
import type { Text } from '../texts/sources.ts';

export const LEVEL_NAMES = [
  'Neugierfunke',
  'Seitenentdecker',
  'Spurenfinder',
  'Gesprächsstarter',
  'Ideenbringer',
  'Impulsgeber',
  'Netzwerker',
  'Wegbegleiter',
  'Community-Stimme',
  'Brückenbauer',
  'Perspektivwechsler',
  'Ideenarchitekt',
  'Wegbereiter',
  'Community-Mentor',
  'Dialogmeister',
  'Zukunftsgestalter',
  'Kulturstifter',
  'Inspirationsquelle',
  'Leuchtturm',
  'Wegweiser',
  'Community-Legende',
] as const satisfies readonly Text[];
export const HIGHEST_LEVEL = LEVEL_NAMES.length - 1;

export interface LevelGroup {
  readonly id: string;
  readonly name: Text;
  /** The first and the last of its levels. */
  readonly from: number;
  readonly to: number;
  readonly color: string;
}

export const LEVEL_GROUPS: readonly LevelGroup[] = [
  { id: 'green', name: 'Grün', from: 0, to: 3, color: '#18b98d' },
  { id: 'cyan', name: 'Cyan', from: 4, to: 7, color: '#009da9' },
  { id: 'blue', name: 'Blau', from: 8, to: 11, color: '#0082c8' },
  { id: 'violet', name: 'Violett', from: 12, to: 15, color: '#8658bb' },
  { id: 'rose', name: 'Rosé', from: 16, to: 19, color: '#b277aa' },
  { id: 'gold', name: 'Gold', from: 20, to: 20, color: '#d6a326' },
];

/** How many collections and showcase places a member may fill. */
export interface LevelBenefits {
  readonly collections: number;
  readonly showcase: number;
}

/** What shows of a level at somebody's face. */
export interface LevelMark {
  readonly level: number;
  /** In German, as all that the server calls by name. */
  readonly name: string;
  readonly color: string;
}

export interface LevelStanding extends LevelMark {
  readonly points: number;
  /** Where the level begins. */
  readonly minimum: number;
  /** Where the next one begins; nothing above the highest. */
  readonly next: number | null;
  readonly remaining: number;
}

/** How full the bar to the next level is; above the highest one it is full. */
export function meterOf({ points, minimum, next }: Pick<LevelStanding, 'points' | 'minimum' | 'next'>) {
  const max = Math.max(1, (next ?? points) - minimum);
  return { max, value: next === null ? max : Math.max(0, points - minimum) };
}

/** The points from which a level applies. */
export const pointsFor = (level: number): number => Math.round(15.625 * level ** 3);

export function levelFor(points: number): number {
  let level = 0;
  while (level < HIGHEST_LEVEL && points >= pointsFor(level + 1)) level++;
  return level;
}

export const groupOf = (level: number): LevelGroup =>
  LEVEL_GROUPS.find(({ to }) => level <= to) ?? (LEVEL_GROUPS.at(-1) as LevelGroup);

const SHOWCASE_LEVELS = [3, 7, 11, 15, 19];
export const benefitsOf = (level: number): LevelBenefits => ({
  collections: Math.floor(level / 2),
  showcase: SHOWCASE_LEVELS.filter((from) => level >= from).length,
});

export const markOf = (level: number): LevelMark => ({
  level,
  name: LEVEL_NAMES[level] ?? '',
  color: groupOf(level).color,
});

export function standingAt(points: number): LevelStanding {
  const level = levelFor(points);
  const next = level === HIGHEST_LEVEL ? null : pointsFor(level + 1);
  return {
    ...markOf(level),
    points,
    minimum: pointsFor(level),
    next,
    remaining: next === null ? 0 : next - points,
  };
}
