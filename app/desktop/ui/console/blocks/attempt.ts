// What all forms of the console do when they are sent: a refusal is told in the form and in the status line, a conflict
// also says what to do, and no secret outlives its try.
import { hideAndClear } from '../../../../page/kit/password-field.ts';
import type { Answer } from '../../../../page/kit/sending.ts';
import type { Text } from '../../../../shared/texts/sources.ts';
import { UserError } from '../../../../shared/user-error.ts';
import type { Page } from '../page.ts';

const CONFLICT = 409;
const GONE = 404;
const LOCKED = 428;
const SIGNED_OUT = 401;
/** Signed out, or asking too often. */
const NOT_NOW = [SIGNED_OUT, 429];
/** The second factor is asked for. */
export const isLocked = (error: unknown): boolean => error instanceof UserError && error.status === LOCKED;
/** No other input would help, also where the server failed, or nobody answered at all. */
const isOurs = ({ status = 500 }: UserError) => status >= 500 || NOT_NOW.includes(status);

export interface Attempt {
  /** Added to what the server says of a conflict: nothing was overwritten. */
  readonly conflict?: string | undefined;
  /** Nothing was saved, since somebody else was faster. */
  conflicted?(): void;
  /** A secret that nobody knows by heart stays for another try; once it is saved, it goes, too. */
  readonly keepsSecrets?: boolean | undefined;
}

/** Nothing was sent, and nothing typed is lost: what stands in this field won't do. */
export class WrongInput extends UserError {
  readonly field: string;
  constructor(message: string, field: string) {
    super(message as Text);
    this.field = field;
  }
}

/** Why something failed. What isn't meant for readers helps nobody. */
export const failureWords = (error: unknown): string =>
  error instanceof UserError ? error.message : 'Bitte erneut versuchen.';
/** The same, to go on with in a sentence. */
export const whyFailed = (error: unknown): string => failureWords(error).replace(/\.$/, '');

/** What is refused without a word gets ours. */
export async function orSay<Answer>(words: string, answer: Promise<Answer>): Promise<Answer> {
  try {
    return await answer;
  } catch (error) {
    if (error instanceof UserError) throw error;
    const { message, status } = (error ?? {}) as { readonly message?: string; readonly status?: number };
    throw UserError.of(message || words, status === undefined ? {} : { status });
  }
}

/** Also those that their reader has made visible. */
export function forgetSecrets(place: ParentNode): void {
  hideAndClear(place);
  for (const field of place.querySelectorAll<HTMLInputElement>('[type=password], [autocomplete="one-time-code"]')) {
    field.value = '';
  }
}

export async function attempt(
  page: Page,
  place: Element,
  work: () => Promise<unknown>,
  { conflict = '', conflicted, keepsSecrets = false }: Attempt = {},
): Promise<Answer> {
  let wasSent = true;
  const worked = page.trying();
  try {
    await work();
    worked();
    forgetSecrets(place);
    return undefined;
  } catch (error) {
    if (!(error instanceof UserError)) {
      page.failed(error);
      return { ok: false, field: null };
    }
    if (error instanceof WrongInput) {
      wasSent = false;
      return { ok: false, error: error.message, field: error.field };
    }
    // Read once the door is open again. The review interface closes none for people who are signed out.
    if (isLocked(error) || (error.status === SIGNED_OUT && document.querySelector('.door'))) {
      return { ok: false, error: 'Bitte sende es noch einmal.', field: null };
    }
    if (error.status === GONE) {
      // Somebody else took it away, and the page still shows it.
      void page.refresh();
      return { ok: false, error: error.message, field: null };
    }
    if (error.status !== CONFLICT) {
      page.failed(error);
      return { ok: false, error: error.message, ...(isOurs(error) && { field: null }) };
    }
    // Nothing is wrong with the page.
    conflicted?.();
    const told = error.message.includes(conflict) ? error.message : `${error.message} ${conflict}`;
    return { ok: false, error: told, field: null };
  } finally {
    if (wasSent && !keepsSecrets) forgetSecrets(place);
  }
}
