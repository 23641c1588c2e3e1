// What earns points, each thing once for each account.
import type { Text } from '../texts/sources.ts';

export interface PointsRule {
  readonly kind: string;
  /** In German. That of a rating has two parts. */
  readonly label: string;
  readonly points: number;
  /** It doesn't count yet. */
  readonly status?: 'prepared';
}

type Rules = Readonly<Record<string, readonly [label: Text, points: number]>>;

/** The server books by these names: they stay as they are for good. */
const ONCE = {
  registration: ['Konto registrieren · einmalig', 10],
  onboarding: ['Onboarding vollständig abschließen · einmalig', 30],
  workspace: ['Ersten vollständigen Rundgang abschließen · einmalig', 50],
  profile: ['Profil gestalten', 20],
} satisfies Rules;
const EACH = {
  post: ['Beitrag veröffentlichen', 10],
  review: ['Rezension schreiben', 20],
  media: ['Foto oder Video teilen', 10],
  comment: ['Kommentieren', 5],
  share: ['Link oder Inhalt teilen', 5],
  rating: ['Ein Ziel bewerten', 5],
  chat: ['Aktiv im Chat schreiben', 5],
  friendship: ['Freundschaft annehmen', 10],
  favourite: ['Favorit hinzufügen', 2],
} satisfies Rules;
const COUNTED: Rules = { ...ONCE, ...EACH };

const PREPARED: Readonly<Record<string, Text>> = {
  another_tour: 'Weiteren eigenständigen Rundgang abschließen · je einmal',
  founding: 'Einmaliger Gründungsbonus',
  like: 'Inhalt liken oder als hilfreich markieren',
  post_like: 'Beitrag liken / als hilfreich markieren',
  post_comment: 'Beitrag kommentieren',
  profile_post_comment: 'Chronikbeitrag kommentieren',
};
const RATED: Readonly<Record<string, Text>> = {
  website: 'Webseite',
  user: 'Mitglied',
  post: 'Second-Layer-Beitrag',
  profile_post: 'Chronikbeitrag',
  comment: 'Kommentar',
};
const RATINGS: Readonly<Record<string, Text>> = { stars: 'Sterne vergeben', text: 'Bewertungstext schreiben' };
const WORK: Readonly<Record<string, Text>> = {
  idea: 'Belegte umgesetzte neue Idee',
  improvement: 'Belegte Verbesserung / Änderung',
  change: 'Belegte umgesetzte Änderung',
  development: 'Bestätigter einzelner Entwicklungspunkt',
  moderation: 'Nachweisbare Moderationsentscheidung',
  feedback: 'Bearbeiteter Feedbackvorgang',
  answer: 'Gespeicherte Projektantwort',
};

const prepared = (labels: Readonly<Record<string, string>>): PointsRule[] =>
  Object.entries(labels).map(([kind, label]) => ({ kind, label, points: 0, status: 'prepared' }));

export const POINTS_RULES: readonly PointsRule[] = [
  ...Object.entries(COUNTED).map(([kind, [label, points]]) => ({ kind, label, points })),
  ...prepared(PREPARED),
  ...Object.entries(RATED).flatMap(([target, rated]) =>
    prepared(
      Object.fromEntries(
        Object.entries(RATINGS).map(([kind, rating]) => [`rating_${target}_${kind}`, `${rated} · ${rating}`]),
      ),
    ),
  ),
];
export const WORK_RULES: readonly PointsRule[] = prepared(WORK);

/** Nothing for what is only remembered. */
export const pointsOf = (kind: string): number => COUNTED[kind]?.[1] ?? 0;
