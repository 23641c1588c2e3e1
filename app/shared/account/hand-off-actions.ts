// The app is signed in by a page in its user's browser. The app alone knows a verifier, and shows the server its hash:
//
//   app ──desktop-request──▶ server        the app opens the page with the request's id
//   page ──desktop-approve──▶ server       by who is signed in there
//   app ──desktop-poll──▶ server           with the verifier: it gets the token, one for all its questions
//
// The other way round, the app signs in a page of the web app beside it. There the page knows the verifier:
//
//   page ──challenge──▶ extension ──▶ app ──web-handoff-create──▶ server       the ticket comes back the same way
//   page ──web-handoff──▶ server                                    with ticket and verifier: it is signed in
import type { Traits } from '../action-traits.ts';
import type { Text } from '../texts/sources.ts';
import type { SignedIn } from './account-actions.ts';
import type { HAND_OFF_EXPIRES } from './account-limits.ts';

/** Refuses an account that the app has got by this request already. The page recognises this text. */
export const APP_SIGNED_IN = 'Die Tivora-App ist angemeldet. Du kannst diese Seite schließen.' satisfies Text;

export interface HandOffActions {
  'desktop-request': {
    in: { readonly challenge: string };
    out: { readonly requestId: string; readonly expiresIn: typeof HAND_OFF_EXPIRES };
  };
  /** `awaited` says whether the app still asks for its sign-in. */
  'desktop-approve': { in: { readonly requestId: string }; out: { readonly awaited: boolean } };
  'desktop-poll': {
    in: { readonly requestId: string; readonly verifier: string };
    out: { readonly pending: true } | SignedIn;
  };
  'web-handoff-create': { in: { readonly challenge: string }; out: { readonly ticket: string } };
  'web-handoff': { in: { readonly ticket: string; readonly verifier: string }; out: SignedIn };
}

export const HAND_OFF_ACTIONS = {
  'desktop-request': { for: 'anybody' },
  'desktop-approve': { for: 'member' },
  'desktop-poll': { for: 'anybody' },
  'web-handoff-create': { for: 'member' },
  'web-handoff': { for: 'anybody', by: 'page' },
} satisfies Traits<HandOffActions>;
