// What earns points, each thing once for each account. How many is the owners' to say: a weight for each kind.
import type { Text } from '../texts/sources.ts';

export interface PointsRule {
  readonly kind: string;
  /** A German text. The label of a rating has two parts. */
  readonly label: string;
  readonly points: number;
  /** The kind earns nothing yet. */
  readonly status?: 'prepared';
}

/** What happens once, what people do for each other, and what operators do for all. */
export type PointsGroup = 'learning' | 'community' | 'work';

export interface PointsKind extends PointsRule {
  readonly group: PointsGroup;
  /** The highest weight that it may have. */
  readonly maximum: number;
}

export type Weights = Readonly<Record<string, number>>;

/** Kinds with their labels, and with the points that each begins with. */
type LabelsWithPoints = Readonly<Record<string, readonly [label: Text, points: number]>>;
type Prepared = Readonly<Record<string, Text>>;

const USUAL_MOST = 50;
const FOUNDING_MOST = 500;

/** The server books by these names: they stay as they are for good. */
const ONCE: LabelsWithPoints = {
  registration: ['Konto registrieren · einmalig', 10],
  onboarding: ['Onboarding vollständig abschließen · einmalig', 30],
  workspace: ['Ersten vollständigen Rundgang abschließen · einmalig', 50],
};
const EACH: LabelsWithPoints = {
  profile: ['Profil gestalten', 20],
  post: ['Beitrag veröffentlichen', 10],
  review: ['Rezension schreiben', 20],
  media: ['Foto oder Video teilen', 10],
  comment: ['Kommentieren', 5],
  share: ['Link oder Inhalt teilen', 5],
  rating: ['Ein Ziel bewerten', 5],
  chat: ['Aktiv im Chat schreiben', 5],
  friendship: ['Freundschaft annehmen', 10],
  favourite: ['Favorit hinzufügen', 2],
};
/** The console's log proves each of these. */
const WORK: LabelsWithPoints = {
  moderation: ['Nachweisbare Moderationsentscheidung', 0],
  feedback: ['Bearbeiteter Feedbackvorgang', 0],
  answer: ['Gespeicherte Projektantwort', 0],
};

const LATER_ONCE: Prepared = { another_tour: 'Weiteren eigenständigen Rundgang abschließen · je einmal' };
const LATER: Prepared = {
  like: 'Inhalt liken oder als hilfreich markieren',
  post_like: 'Beitrag liken / als hilfreich markieren',
  post_comment: 'Beitrag kommentieren',
  profile_post_comment: 'Chronikbeitrag kommentieren',
};
const LATER_WORK: Prepared = {
  founding: 'Einmaliger Gründungsbonus',
  idea: 'Belegte umgesetzte neue Idee',
  improvement: 'Belegte Verbesserung / Änderung',
  change: 'Belegte umgesetzte Änderung',
  development: 'Bestätigter einzelner Entwicklungspunkt',
};
const RATED: Prepared = {
  website: 'Webseite',
  user: 'Mitglied',
  post: 'Second-Layer-Beitrag',
  profile_post: 'Chronikbeitrag',
  comment: 'Kommentar',
};
const RATINGS: Prepared = { stars: 'Sterne vergeben', text: 'Bewertungstext schreiben' };

const countedKinds = (group: PointsGroup, kinds: LabelsWithPoints): PointsKind[] =>
  Object.entries(kinds).map(([kind, [label, points]]) => ({ kind, label, points, group, maximum: USUAL_MOST }));
const preparedKinds = (group: PointsGroup, kinds: Readonly<Record<string, string>>): PointsKind[] =>
  Object.entries(kinds).map(([kind, label]) => {
    const maximum = kind === 'founding' ? FOUNDING_MOST : USUAL_MOST;
    return { kind, label, points: 0, status: 'prepared', group, maximum };
  });

export const POINTS_KINDS: readonly PointsKind[] = [
  ...countedKinds('learning', ONCE),
  ...countedKinds('community', EACH),
  ...preparedKinds('learning', LATER_ONCE),
  ...preparedKinds('community', LATER),
  ...Object.entries(RATED).flatMap(([target, rated]) =>
    preparedKinds(
      'community',
      Object.fromEntries(
        Object.entries(RATINGS).map(([kind, rating]) => [`rating_${target}_${kind}`, `${rated} · ${rating}`]),
      ),
    ),
  ),
  ...countedKinds('work', WORK),
  ...preparedKinds('work', LATER_WORK),
];

export const FIRST_WEIGHTS: Weights = Object.fromEntries(POINTS_KINDS.map(({ kind, points }) => [kind, points]));

/** All rules with these weights; those of work stand apart from all others. */
export function rulesWith(weights: Weights): Readonly<Record<'rules' | 'work', readonly PointsRule[]>> {
  const rule = ({ kind, label, points, status }: PointsKind): PointsRule => ({
    kind,
    label,
    points: weights[kind] ?? points,
    ...(status && { status }),
  });
  return {
    rules: POINTS_KINDS.filter(({ group }) => group !== 'work').map(rule),
    work: POINTS_KINDS.filter(({ group }) => group === 'work').map(rule),
  };
}
