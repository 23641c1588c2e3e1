// Invitations by mail, and how they fared: one at a time, whichever window asks.
import { isRecord } from '../../shared/is-record.ts';
import type { Reply } from '../../shared/requests.ts';
import { UserError } from '../../shared/user-error.ts';
import { captureAccount } from '../settings/account-session.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { answer, type HandlersOf, unchecked } from '../windows/handlers.ts';
import type { AskAccount } from './account-endpoint.ts';

/** 250 of the longest addresses fit, and their message. */
const LONGEST = 72_000;

export function createInviteRequest(parts: {
  readonly config: AppSettings;
  readonly ask: AskAccount;
}): HandlersOf<'invite'> {
  let busy = false;

  async function send(value: unknown): Promise<Reply> {
    const session = captureAccount(parts.config);
    if (!session) throw new UserError('Bitte anmelden.');
    if (!isRecord(value) || JSON.stringify(value).length > LONGEST) throw new UserError('Bitte die Einladung prüfen.');
    const action = value.status === true ? 'invite-status' : 'invite';
    return { ...(await parts.ask(session.server, action, value, session.token)), ok: true };
  }
  return {
    invite: unchecked(async (value) => {
      if (busy) return { ok: false, error: 'Bitte den laufenden Versand abwarten.' };
      busy = true;
      return answer(() => send(value)).finally(() => {
        busy = false;
      });
    }),
  };
}
