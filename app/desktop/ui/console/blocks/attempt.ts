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
/** Somebody is signed out, or asks too often: the same input may work later. */
const NOT_NOW = [SIGNED_OUT, 429];
/** Whether the server asks for the second factor before it answers. */
export const isLocked = (error: unknown): boolean => error instanceof UserError && error.status === LOCKED;
/** Whether no other input would help: the server failed, nobody answered, or it won't answer now. */
const isOurs = ({ status = 500 }: UserError) => status >= 500 || NOT_NOW.includes(status);

export interface Attempt {
  /** What a conflict's message ends with: nothing was overwritten. */
  readonly conflict?: string | undefined;
  /** Called after a conflict: nothing was saved, since somebody else was faster. */
  conflicted?(): void;
  /** A secret that nobody knows by heart stays for another try; once it is saved, it goes, too. */
  readonly keepsSecrets?: boolean | undefined;
}

/** A field's words won't do, and the page itself noticed: nothing was sent, and nothing typed is lost. */
export class WrongInput extends UserError {
  readonly field: string;
  constructor(message: string, field: string) {
    super(message as Text);
    this.field = field;
  }
}

/** Why something failed, in words for readers: a technical message would help nobody. */
export const failureWords = (error: unknown): string =>
  error instanceof UserError ? error.message : 'Bitte erneut versuchen.';
/** Why something failed, without its full stop: a sentence goes on after it. */
export const whyFailed = (error: unknown): string => failureWords(error).replace(/\.$/, '');

/** Says these words where the server refuses without any. */
export async function orSay<Answer>(words: string, answer: Promise<Answer>): Promise<Answer> {
  try {
    return await answer;
  } catch (error) {
    if (error instanceof UserError) throw error;
    const { message, status } = (error ?? {}) as { readonly message?: string; readonly status?: number };
    throw UserError.of(message || words, status === undefined ? {} : { status });
  }
}

/** Empties all fields with secrets, also those that their reader has made visible. */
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
    // This is read once the door is open again. The review interface closes none for people who are signed out.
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
    // After a conflict nothing is wrong with the page itself, so its failure line stays empty.
    conflicted?.();
    const told = error.message.includes(conflict) ? error.message : `${error.message} ${conflict}`;
    return { ok: false, error: told, field: null };
  } finally {
    if (wasSent && !keepsSecrets) forgetSecrets(place);
  }
}
