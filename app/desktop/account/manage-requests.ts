// What somebody who is signed in does with their account, and how they sign out.
import { onlyReads } from '../../shared/account/account-actions.ts';
import type { ManageAction, ManageAnswer } from '../../shared/account/account-requests.ts';
import { fieldsOf, isRecord } from '../../shared/is-record.ts';
import { INSTITUTION_ACTIONS } from '../../shared/membership/institutions.ts';
import { MEMBERSHIP_ACTIONS } from '../../shared/membership/memberships.ts';
import { UserError } from '../../shared/user-error.ts';
import { type AccountSession, captureAccount, sameAccount } from '../settings/account-session.ts';
import { type HandlersOf, nothing, unchecked } from '../windows/handlers.ts';
import { dropMisfit } from './credential-vault.ts';
import type { SignInParts } from './sign-in-requests.ts';
import type { SignOutQueue } from './sign-out-queue.ts';

export interface ManageParts extends SignInParts {
  readonly queue: SignOutQueue;
  dropStep(): void;
  /** Connects the chat anew: every other sign-in has ended, and the chat's with them. */
  reconnect(): void;
  push(): void;
}

/** The answers of these actions go to the page as they are. */
const PLANS: readonly unknown[] = [...Object.keys(INSTITUTION_ACTIONS), ...Object.keys(MEMBERSHIP_ACTIONS)];
const ACTIONS: readonly unknown[] = [
  ...PLANS,
  ...([
    'me',
    'profile',
    'profile-read',
    'password',
    'email-change-request',
    'email-change-confirm',
    'delete',
    'moderator-application-get',
    'moderator-application-submit',
  ] satisfies ManageAction[]),
];
const GIVES_TOKEN: readonly unknown[] = ['password', 'email-change-confirm'];
/** These actions leave the account as it is. */
const READS: readonly unknown[] = [
  'profile-read',
  'email-change-request',
  'moderator-application-get',
  'moderator-application-submit',
] satisfies ManageAction[];
const LONGEST = 65_536;

export function createManageRequests(parts: ManageParts): HandlersOf<'manage-account' | 'sign-out'> {
  const { config, queue, storedSignIn, turn, vault } = parts;

  async function manage(accountRequest: unknown): Promise<ManageAnswer<ManageAction>> {
    if (
      !isRecord(accountRequest) ||
      !ACTIONS.includes(accountRequest.action) ||
      JSON.stringify(accountRequest).length > LONGEST
    ) {
      throw new UserError('Bitte die Kontofelder prüfen.');
    }
    const action = accountRequest.action as ManageAction;
    const session = captureAccount(config);
    if (!session) throw new UserError('Bitte anmelden.');
    const givesToken = GIVES_TOKEN.includes(action);
    if (givesToken && !(await parts.canSeal())) {
      throw new UserError('Windows kann die Anmeldung momentan nicht sicher speichern.');
    }
    const { ended } = turn;
    const reply = await parts.ask(session.server, action, accountRequest, session.token);
    if (parts.isQuitting() || !sameAccount(session, captureAccount(config))) {
      if ('token' in reply) storedSignIn.giveBack({ server: session.server, token: reply.token });
      throw new UserError('Der Server wurde inzwischen gewechselt.');
    }
    if (action === 'delete') {
      dropMisfit(vault);
      await parts.saveDrafts();
      storedSignIn.end();
      parts.switchProfile('deleted');
      return { user: null };
    }
    if (READS.includes(action)) return reply;
    const isPlan = PLANS.includes(action);
    if (isPlan && !('user' in reply)) return reply;
    // If another change has ended since this was asked, the reply tells how the account was before it.
    const user = turn.ended === ended ? storedSignIn.refresh(reply as { user?: unknown }) : config.account;
    if (givesToken) {
      dropMisfit(vault);
      parts.reconnect();
    } else parts.push();
    if (!isPlan) return { user };
    const { token: _, ...plan } = reply as { readonly token?: unknown };
    return { ...plan, user };
  }

  /** Tells whether the server has still to hear of the sign-out. */
  async function endSignIn({ server, token }: AccountSession): Promise<boolean> {
    try {
      queue.add({ server, token });
      return true;
    } catch (error) {
      if (error instanceof UserError) throw error;
    }
    // The disk takes nothing more, so the server has to hear it now.
    await parts.ask(server, 'logout', {}, token);
    return false;
  }

  return {
    'manage-account': unchecked((asked) =>
      (onlyReads(fieldsOf(asked).action) ? turn.look : turn.answer)(() => manage(asked), 401),
    ),
    'sign-out': {
      check: nothing,
      run() {
        // These end even if signing out is refused: a user who wants to leave won't finish signing in.
        parts.dropStep();
        parts.cancelBrowserSignIn();
        return turn.answer(async () => {
          const { accountServer: server, accountToken: token } = config;
          // After a double click, the user is a guest already.
          if (!token) return { revocationPending: queue.pending() };
          if (!(await parts.mayLeave())) throw new UserError('Du bist noch angemeldet.');
          await parts.saveDrafts();
          const revocationPending = await endSignIn({ server, token });
          storedSignIn.end();
          parts.switchProfile();
          void queue.flush().catch(() => {});
          return { revocationPending };
        });
      },
    },
  };
}
