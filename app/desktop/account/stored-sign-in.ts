// The sign-in as the settings keep it: how it begins, changes and ends. Between two of these states the app never
// stands, whenever it is killed. A token that is no longer ours goes back: its server ends what nobody here can end.
import type { SignedIn } from '../../shared/account/account-actions.ts';
import { isToken } from '../../shared/account/account-limits.ts';
import { type AccountRecord, accountIn } from '../../shared/account/account-record.ts';
import { NAME_LENGTH } from '../../shared/chat/chat-protocol.ts';
import { cleanName } from '../../shared/clean-text.ts';
import { type AccountSession, captureAccount } from '../settings/account-session.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import type { SaveSettings } from '../settings/save-settings.ts';
import type { AskAccount } from './account-endpoint.ts';
import type { SignOutQueue } from './sign-out-queue.ts';

export interface StoredSignIn {
  /** Fails, and changes nothing, where it can't be saved. */
  begin(server: string, given: SignedIn): void;
  /** Takes what a reply tells of the account, as far as it is sound. */
  refresh(reply: { readonly user?: unknown; readonly token?: unknown }): AccountRecord | null;
  end(): void;
  /** Ends the sign-in because its server said that it is over. */
  expire(server: string): void;
  readonly expired: boolean;
  giveBack(session: AccountSession): void;
}

export function createStoredSignIn(parts: {
  readonly config: AppSettings;
  readonly save: SaveSettings;
  readonly queue: SignOutQueue;
  readonly ask: AskAccount;
}): StoredSignIn {
  const { config, save, queue } = parts;
  let expiredServer = '';

  function giveBack(session: AccountSession): void {
    try {
      queue.add(session);
      void queue.flush().catch(() => {});
    } catch {
      // If the queue can't keep the token, its server hears of it now or never.
      parts.ask(session.server, 'logout', {}, session.token).catch(() => {});
    }
  }
  function end(): void {
    Object.assign(config, { accountToken: '', accountServer: '', account: null, name: config.guestName });
  }

  return {
    giveBack,
    end,
    begin(server, { token, user }) {
      const { accountToken, accountServer, guestName, name } = config;
      try {
        save.change({
          accountToken: token,
          accountServer: server,
          account: user,
          name: cleanName(user.username, NAME_LENGTH),
          guestName: accountToken ? guestName : name,
        });
      } catch (error) {
        giveBack({ server, token });
        throw error;
      }
      expiredServer = '';
      if (accountToken && accountToken !== token) giveBack({ server: accountServer, token: accountToken });
    },
    refresh({ user, token }) {
      const account = accountIn(user);
      const { accountServer, accountToken } = config;
      if (account && account.id !== config.account?.id) return config.account;
      if (account) config.account = account;
      if (isToken(token) && token !== accountToken) {
        config.accountToken = token;
        giveBack({ server: accountServer, token: accountToken });
      }
      save.quietly();
      return config.account;
    },
    expire(server) {
      end();
      expiredServer = server;
    },
    get expired() {
      return captureAccount(config) === undefined && expiredServer === config.serverUrl;
    },
  };
}
