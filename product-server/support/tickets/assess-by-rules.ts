// A first look at a ticket, by fixed rules: how urgent it sounds, what it is about, and what it doesn't say. It is quick
// enough for the moment in which the ticket comes.

import { bytes } from '../../../app/shared/console/formats.ts';
import type { TicketAnalysis } from '../../../app/shared/console/tickets-actions.ts';
import { CATEGORY_NAMES, type FeedbackCategory } from '../../../app/shared/support/feedback.ts';
import type { Language } from '../../../app/shared/texts/language.ts';
import { languageOf, plainWords } from '../plain-words.ts';
import { PRAISE, TOPICS } from './topics.ts';

export interface AssessedReport {
  readonly category: FeedbackCategory;
  readonly text: string;
  readonly version: string;
  readonly hasAddress: boolean;
  readonly hasDiagnostics: boolean;
  readonly pictureBytes: number | undefined;
  /** How many others named the same area and version in the week before. */
  readonly others: number;
}

/** How many others have to name the same area for a report to be urgent: it is no single case then. */
const MANY = 5;
/** A text that is shorter hardly tells what happened. */
const SHORT = 40;
/** More words than these aren't needed to see what a text is about. */
const MOST_WORDS = 150;
const QUOTED = 5;

const STEPS =
  /(?:^|\n)[^\S\n]*(?:\d+[.)]|[-•*])\s|\b(?:wenn|sobald|nachdem|klick|when|after|click|cuando|después|clic|quand|lorsque|après)/i;
const SEEN: readonly FeedbackCategory[] = ['layout', 'website'];

const begins = (word: string, starts: string) => starts.split(' ').some((start) => word.startsWith(start));

/** Each word as it was typed, with what it asks for. */
function wordsOf(text: string, language: Language) {
  const typed = [...new Set(text.match(/[\p{L}\p{N}]{3,}/gu) ?? [])].slice(0, MOST_WORDS);
  return typed.flatMap((word) => plainWords(word, language).map((plain) => ({ word, plain })));
}

const othersIn = (count: number) =>
  count === 1
    ? 'Eine weitere Meldung nennt denselben Bereich in derselben Version.'
    : `${count} weitere Meldungen nennen denselben Bereich in derselben Version.`;

export function assessByRules(report: AssessedReport): TicketAnalysis {
  const { category, text, version, others, pictureBytes, hasAddress, hasDiagnostics } = report;
  const language = languageOf(text);
  const words = wordsOf(text, language);
  const matchedTopics = TOPICS.flatMap((topic) => {
    const telling = words.filter(({ plain }) => begins(plain, topic.words[language])).map(({ word }) => word);
    return telling.length > 0 ? [{ topic, telling }] : [];
  });
  const isIdea = category === 'idea';
  const isPraise = matchedTopics.length === 0 && words.some(({ plain }) => begins(plain, PRAISE[language]));
  const isUrgent = !isIdea && !isPraise && (matchedTopics.some(({ topic }) => topic.isUrgent) || others >= MANY);
  const hasSteps = STEPS.test(text);

  const missing = [
    ...(text.length < SHORT && !isPraise ? ['Was genau geschah, und was stattdessen erwartet wurde'] : []),
    ...(isIdea || isPraise
      ? []
      : [
          ...(version ? [] : ['Welche Version der App es ist']),
          ...(hasSteps ? [] : ['Mit welchen Schritten es dazu kommt']),
          ...(SEEN.includes(category) && !pictureBytes ? ['Wie es aussieht: Ein Screenshot fehlt'] : []),
          ...(hasDiagnostics ? [] : ['Welches Gerät es ist: Technische Angaben fehlen']),
        ]),
  ];
  const about = isIdea ? 'Wunsch' : (matchedTopics[0]?.topic.name ?? (isPraise ? 'Lob' : 'Hinweis'));
  const named = `${about} im Bereich „${CATEGORY_NAMES[category]}“`;
  return {
    priority: isUrgent ? 'high' : isIdea || isPraise ? 'low' : 'normal',
    summary: `${named}${hasSteps && !isIdea ? ', mit Schritten beschrieben' : ''}.${others > 0 ? ` ${othersIn(others)}` : ''}`,
    confidence: 'Nach festen Regeln beurteilt, nicht von einer KI.',
    signals: matchedTopics.map(
      ({ topic, telling }) =>
        `${topic.name}: ${telling
          .slice(0, QUOTED)
          .map((word) => `„${word}“`)
          .join(', ')}`,
    ),
    missing,
    nextSteps: [
      ...(hasSteps && !isIdea ? ['Die beschriebenen Schritte nachstellen'] : []),
      ...(pictureBytes ? ['Den Screenshot ansehen'] : []),
      ...(isIdea ? [] : matchedTopics.flatMap(({ topic }) => topic.step ?? [])),
      ...(others > 0 ? ['Mit den anderen Meldungen zu diesem Bereich vergleichen'] : []),
      ...(missing.length > 0 && hasAddress ? ['Bei der angegebenen Adresse nachfragen'] : []),
    ],
    screenshot: pictureBytes
      ? `beigefügt, ${bytes(pictureBytes)}. Sein Inhalt wurde nicht ausgewertet.`
      : 'nicht beigefügt',
    engine: 'Regeln des Servers',
  };
}
