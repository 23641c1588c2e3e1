// Phones load a page anew while somebody looks into their mail, and so does everybody who chooses another language. What
// waits there for a mailed code, or was typed to register, is kept with the page's place in the browser's history: it comes
// back with the page, and a new visit begins without it. No password, no code.

import type { Waiting } from '../../page/account/sign-in-place.ts';
import type { Text } from '../../shared/texts/sources.ts';

interface MailSteps {
  readonly signIn?: Waiting;
  readonly newAddress?: AddressChange;
  /** What was typed to register, by the names of the fields. */
  readonly registration?: Readonly<Record<string, string>>;
}

interface AddressChange {
  /** The account whose address changes: another one may be signed in by the time the page is back. */
  readonly user: string;
  readonly email: string;
  readonly requestId: string;
  readonly message: Text;
}

/** Keeps one step at a time. */
export const keepMailStep = (step: MailSteps): void => history.replaceState(step, '');

export const mailStep = (): MailSteps => (history.state as MailSteps | null) ?? {};
