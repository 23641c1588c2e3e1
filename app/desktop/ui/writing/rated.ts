// What people think of something: in words, and in every place of the page that shows it.

import { count } from '../../../page/kit/count.ts';
import { t } from '../../../page/texts.ts';
import type { RatedKind, RatingSummary } from '../../../shared/layers/ratings.ts';
import { askServer } from '../ground/ask-server.ts';

export interface RatedThing {
  readonly kind: RatedKind;
  readonly target: string;
  /** The heading of the dialogue. */
  readonly title?: string;
}

export const ratingWords = (summary: RatingSummary | undefined): string => {
  if (!summary?.count) return t('Noch keine Bewertungen');
  const average = count(summary.average);
  return summary.count === 1
    ? t('{average} / 5 · 1 Bewertung', { average })
    : t('{average} / 5 · {count} Bewertungen', { average, count: count(summary.count) });
};

interface Place {
  repaint(summary: RatingSummary): void;
}
const placesByKey = new Map<string, Set<Place>>();
export const keyOf = ({ kind, target }: RatedThing): string => `${kind} ${target}`;

export function showAt(key: string, place: Place): void {
  const all = placesByKey.get(key) ?? new Set();
  all.add(place);
  placesByKey.set(key, all);
}
export function leaveFrom(key: string, place: Place): void {
  const all = placesByKey.get(key);
  all?.delete(place);
  if (all?.size === 0) placesByKey.delete(key);
}

/** Shows new figures in every place of the page. */
export function repaint(what: RatedThing, summary: RatingSummary): void {
  for (const place of placesByKey.get(keyOf(what)) ?? []) place.repaint(summary);
}

export async function refreshRating(kind: RatedKind, target: string): Promise<void> {
  repaint({ kind, target }, (await askServer('rating-get', { kind, target })).rating);
}
