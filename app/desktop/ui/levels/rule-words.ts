import { t, tAny } from '../../../page/texts.ts';
import type { PointsRule } from '../../../shared/levels/points.ts';

const RATING = /^rating_(website|user|post|profile_post|comment)_(stars|text)$/;

/** What counts, in the reader's language. A rating's label has parts, and each of them its own translation. */
export function ruleWords({ kind, label, status }: PointsRule, translate = (part: string) => tAny(part)): string {
  const words = RATING.test(kind) ? label.split(' · ').map(translate) : [translate(label)];
  return [...words, ...(status === 'prepared' ? [t('vorbereitet')] : [])].join(' · ');
}
