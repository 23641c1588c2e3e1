// The current sign-in: its token, and the server that gave it. To no other server may the token go.
import type { AppSettings } from './app-settings.ts';

export interface AccountSession {
  readonly server: string;
  readonly token: string;
}

type SignIn = Pick<AppSettings, 'accountToken' | 'accountServer' | 'serverUrl'>;

/** A sign-in at another server waits until that server is chosen again. */
export const isSignedIn = ({ accountToken, accountServer, serverUrl }: SignIn): boolean =>
  accountToken !== '' && accountServer === serverUrl;

export function captureAccount(config: SignIn): AccountSession | undefined {
  const { accountToken, serverUrl } = config;
  const usable = isSignedIn(config) && serverUrl.startsWith('https:');
  return usable ? Object.freeze({ server: serverUrl, token: accountToken }) : undefined;
}

export const sameAccount = (first: AccountSession | undefined, second: AccountSession | undefined): boolean =>
  first !== undefined && first.server === second?.server && first.token === second.token;
