// Words didn't go out, maybe long after their author has turned to something else. They stand in their field again, and
// `unsent` marks the way there until they went out or were deleted.
import { html, type TemplateResult } from 'lit-html';
import { icon } from '../../../page/kit/icon.ts';
import { t } from '../../../page/texts.ts';
import { isRecord } from '../../../shared/is-record.ts';
import { showUnsent } from './dialogues.ts';
import { textOf } from './draft-cache.ts';
import { drafts } from './drafts.ts';
import { appState, onState } from './state.ts';

export interface Unsent {
  /** The key of the draft. */
  readonly key: string;
  /** Why the words didn't go out; empty if nobody has sent them yet. */
  readonly reason: string;
  /** What a conversation is called. */
  readonly name?: string | undefined;
  /** There is no field any more in which one could write on: the words stand among the drafts. */
  readonly isOver?: boolean;
}

/**
 * The notice that stands there for each draft. It goes as soon as something else is sent from that place, or the draft
 * isn't unsent any more: maybe only the answer was lost, and its words stand in their chat.
 */
const complaints = new Map<string, AbortController>();

export function wentOut(key: string): void {
  complaints.get(key)?.abort();
  complaints.delete(key);
}

/** Shows a notice even if the field is in sight: anyone who turns away from it now needs the way back. */
export function tellUnsent(unsent: Unsent): void {
  wentOut(unsent.key);
  const complaint = new AbortController();
  complaints.set(unsent.key, complaint);
  let isMarked = isUnsent(unsent.key);
  onState(() => {
    const wasMarked = isMarked;
    isMarked = isUnsent(unsent.key);
    if (wasMarked && !isMarked) wentOut(unsent.key);
  }, complaint.signal);
  void showUnsent(unsent, complaint.signal);
}

/** Somebody wrote as a guest and signed in to send it. Unless the newest of these words are in view, they hear where. */
export function tellWrittenAsGuest(): void {
  const written = drafts
    .entries()
    .flatMap(([key, value]) => (isRecord(value) && value.asGuest ? [{ key, value }] : []));
  for (const { key, value } of written) {
    const { asGuest: _, ...rest } = value;
    drafts.set(key, rest);
  }
  const [newest] = written;
  const isSeen = (field: HTMLTextAreaElement) => field.value === textOf(newest?.value) && field.checkVisibility();
  if (newest && ![...document.querySelectorAll('textarea')].some(isSeen)) tellUnsent({ key: newest.key, reason: '' });
}

export const isUnsent = (...keys: readonly string[]): boolean =>
  appState()?.sending?.unsent.some((key) => keys.includes(key)) === true;

/** The mark at a chat's row and tab. */
export const unsentMark = (...keys: readonly string[]): TemplateResult | '' =>
  isUnsent(...keys)
    ? html`<em class="unsent" title=${t('Nicht gesendet')}>${icon('alert', 'xs')}<span class="t">${t('Nicht gesendet')}</span></em>`
    : '';
