// What people think of pages, posts and each other, in stars.
import { sha256 } from '../sha256.ts';
import type { Text } from '../texts/sources.ts';

export type RatedKind = 'website' | 'content' | 'user' | 'profile-post';

export interface Criterion {
  readonly label: Text;
  readonly help: Text;
}

/** The keys of all criteria stay as they are for good. Profile posts are judged as posts are. */
const POST: Readonly<Record<string, Criterion>> = {
  helpful: { label: 'Hilfreich', help: 'Bringt der Beitrag einen Mehrwert?' },
  clear: { label: 'Verständlich', help: 'Ist der Beitrag klar formuliert?' },
  grounded: { label: 'Gut begründet', help: 'Werden Aussagen verständlich erklärt oder belegt?' },
  respectful: { label: 'Respektvoll', help: 'Ist der Umgang fair?' },
};
export const CRITERIA: Readonly<Record<RatedKind, Readonly<Record<string, Criterion>>>> = {
  website: {
    overall: { label: 'Gesamteindruck', help: 'Wie ist deine Erfahrung insgesamt?' },
    content: { label: 'Inhalt & Nutzen', help: 'Hilft dir das Angebot weiter?' },
    usability: { label: 'Bedienbarkeit', help: 'Findest du dich gut zurecht?' },
    function: { label: 'Funktionalität', help: 'Funktioniert das Angebot zuverlässig?' },
    service: { label: 'Service & Umgang', help: 'Wie erlebst du Kontakt und Unterstützung?' },
  },
  content: POST,
  'profile-post': POST,
  user: {
    kindness: { label: 'Freundlichkeit', help: 'Wie respektvoll erlebst du den Umgang?' },
    helpfulness: { label: 'Hilfsbereitschaft', help: 'Unterstützt die Person andere?' },
    clarity: { label: 'Verständlichkeit', help: 'Kommuniziert die Person klar?' },
    exchange: { label: 'Konstruktiver Austausch', help: 'Geht sie sachlich auf andere Perspektiven ein?' },
  },
};

export interface RatedCriterion extends Criterion {
  readonly key: string;
  readonly count: number;
  /** 0 while nobody judged it. */
  readonly average: number;
}

export interface RatingSummary {
  /** How many people have judged: each counts once, with the mean of what they judged. */
  readonly count: number;
  readonly average: number;
  readonly dimensions: readonly RatedCriterion[];
  /** The reader's own stars, by criterion. Told only where one can change them. */
  readonly mine: Readonly<Record<string, number>>;
}

/** The words that a member added to the stars of a page. */
export interface WrittenReview {
  readonly id: string;
  readonly title: string;
  readonly body: string;
}

/** Tells two states of a member's review apart, also from none. */
export const reviewHash = (review: WrittenReview | null): string =>
  sha256(JSON.stringify(review && [review.id, review.title, review.body]));
