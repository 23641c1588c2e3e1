// A page signs in the app beside it, or the app a page. Anyone who sent somebody the page's link gains nothing from the
// id in it: the token goes to whoever knows the verifier, and that never leaves the app but for the server.
import { randomBytes, timingSafeEqual } from 'node:crypto';
import { object, string } from 'valibot';
import type { SignedIn } from '../../app/shared/account/account-actions.ts';
import { HAND_OFF_EXPIRES, HAND_OFF_POLL_TIMEOUT } from '../../app/shared/account/account-limits.ts';
import { APP_SIGNED_IN, type HandOffActions } from '../../app/shared/account/hand-off-actions.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { createExpiringMap } from '../expiring-map.ts';
import { hashOf } from '../hash.ts';
import { createRateLimit, LEFT_BY_STRANGERS } from '../rate-limits.ts';
import type { Account } from './accounts.ts';
import type { AccountAnswers } from './actions.ts';
import { challenge, requestId } from './schemas.ts';

interface HandOffRequest {
  readonly challenge: string;
  approvedBy?: Account | undefined;
  /** The sign-in that the app got for it. */
  signedIn?: SignedIn;
  /** When the app asked last. */
  heard: number;
}
/**
 * In milliseconds. The app asks every few seconds, also after a question that got lost: one that is silent for longer
 * has ended, or sleeps.
 */
const IDLE_TIMEOUT = HAND_OFF_POLL_TIMEOUT + 4000;

interface Ticket {
  readonly challenge: string;
  readonly account: Account;
}
const TICKET_LIFETIME = 60_000;

const proves = (verifier: string, challenge: string) =>
  timingSafeEqual(Buffer.from(hashOf(verifier)), Buffer.from(challenge));

const signInExpired = () => new Refused('Die Anmeldung ist abgelaufen. Bitte öffne sie erneut.', 410);

export function handOffAnswers({
  accounts,
  clock,
  proofs,
}: Pick<Ground, 'accounts' | 'clock' | 'proofs'>): Pick<AccountAnswers, keyof HandOffActions> {
  const requests = createExpiringMap<HandOffRequest>(clock, HAND_OFF_EXPIRES * 1000);
  const fromNetwork = createRateLimit(clock, LEFT_BY_STRANGERS, HAND_OFF_EXPIRES * 1000);
  const tickets = createExpiringMap<Ticket>(clock, TICKET_LIFETIME);
  return {
    'desktop-request': {
      takes: object({ challenge }),
      run({ challenge }, { network }) {
        fromNetwork.pass(network, 'Der Server ist ausgelastet.');
        const requestId = randomBytes(24).toString('hex');
        requests.set(requestId, { challenge, heard: clock.steady() });
        return { requestId, expiresIn: HAND_OFF_EXPIRES };
      },
    },
    'desktop-approve': {
      takes: object({ requestId }),
      run({ requestId }, { member }) {
        const request = requests.get(requestId);
        if (!request)
          throw new Refused(
            'Die Anfrage der Tivora-App ist abgelaufen. Melde dich in der App mit diesem Konto an.',
            410,
          );
        // The first approval counts: nobody puts another account in its place.
        if (request.approvedBy && request.approvedBy.id !== member.id)
          throw new Refused(
            'In der Tivora-App wurde schon ein anderes Konto angemeldet. Zum Wechseln melde dich dort ab.',
            410,
          );
        if (request.signedIn) throw new Refused(APP_SIGNED_IN, 410);
        request.approvedBy = accounts.find(member.id);
        return { awaited: clock.steady() - request.heard < IDLE_TIMEOUT };
      },
    },
    'desktop-poll': {
      takes: object({ requestId, verifier: challenge }),
      run({ requestId, verifier }) {
        const request = requests.get(requestId);
        if (!request || !proves(verifier, request.challenge)) throw signInExpired();
        request.heard = clock.steady();
        if (!request.approvedBy) return { pending: true };
        const account = proofs.still(request.approvedBy);
        if (!account) throw signInExpired();
        // Where the answer got lost, the app asks again, and has no second sign-in.
        request.signedIn ??= accounts.signIn(account.id);
        return request.signedIn;
      },
    },
    'web-handoff-create': {
      takes: object({ challenge }),
      run({ challenge }, { member }) {
        const account = accounts.find(member.id);
        if (!account) throw signInExpired();
        const ticket = randomBytes(32).toString('hex');
        tickets.set(hashOf(ticket), { challenge, account });
        return { ticket };
      },
    },
    'web-handoff': {
      takes: object({ ticket: challenge, verifier: string() }),
      run({ ticket, verifier }) {
        const found = tickets.get(hashOf(ticket));
        // A try with a wrong verifier uses the ticket up.
        tickets.delete(hashOf(ticket));
        const account = found && proves(verifier, found.challenge) ? proofs.still(found.account) : undefined;
        if (!account) throw signInExpired();
        return accounts.signIn(account.id);
      },
    },
  };
}
