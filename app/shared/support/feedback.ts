// What people tell the makers, and the rules that hold for it at both ends.
import type { PlainText } from '../texts/sources.ts';
import { wordFor } from '../word-for.ts';
import type { FeedbackDiagnostics } from './feedback-diagnostics.ts';

export const categories = [
  'chat',
  'layer',
  'profile',
  'browser',
  'layout',
  'update',
  'website',
  'idea',
  'other',
] as const;
export type FeedbackCategory = (typeof categories)[number];

export const CATEGORY_NAMES: Readonly<Record<FeedbackCategory, PlainText>> = {
  chat: 'Chats & Nachrichten',
  layer: 'Second Layer & Bewertungen',
  profile: 'Konto & Profil',
  browser: 'Browser & Webseiten',
  layout: 'Ansicht, Farben & Bedienung',
  update: 'Installation & Updates',
  website: 'Unsere Website',
  idea: 'Idee & Wunsch',
  other: 'Sonstiges',
};

export const categoryName = (category: string): string => wordFor(CATEGORY_NAMES, category);

export const FEEDBACK_LENGTH = 5000;
export const FEEDBACK_EMAIL_LENGTH = 254;
export const SCREENSHOT_BYTES = 2_097_152;
/** The longest side of a screenshot, in pixels. */
export const SCREENSHOT_SIDE = 1920;

export interface FeedbackReport {
  readonly category: FeedbackCategory;
  readonly text: string;
  /** Empty when nobody is to answer. */
  readonly email: string;
  /** The server confirms by mail that it has arrived. */
  readonly receipt: boolean;
  /** Stays the same when the report is sent again: by that, the server knows it. */
  readonly requestId: string;
  readonly diagnostics: FeedbackDiagnostics;
  readonly diagnosticsConsent: boolean;
}

/** A report of which this much is known to be right. */
export type SendableFeedback = Pick<FeedbackReport, 'category' | 'text' | 'email'> & {
  readonly [Name in keyof FeedbackReport]?: unknown;
};

/** Lengths count with all blanks. */
export function isSendable(report: Readonly<Record<string, unknown>>): report is SendableFeedback {
  const { category, text, email } = report;
  return (
    categories.some((known) => known === category) &&
    typeof text === 'string' &&
    text.length <= FEEDBACK_LENGTH &&
    text.trim() !== '' &&
    typeof email === 'string' &&
    email.length <= FEEDBACK_EMAIL_LENGTH &&
    /^(?:[^\s@]+@[^\s@]+\.[^\s@]+)?$/.test(email.trim())
  );
}
