// The current sign-in: its token, and the server that gave it. To no other server may the token go.
import type { AppSettings } from '../settings/app-settings.ts';

export interface AccountSession {
  readonly server: string;
  readonly token: string;
}

type SignedIn = Pick<AppSettings, 'accountToken' | 'accountServer' | 'serverUrl'>;

export function captureAccount({ accountToken, accountServer, serverUrl }: SignedIn): AccountSession | undefined {
  const usable = accountToken !== '' && accountServer === serverUrl && serverUrl.startsWith('https:');
  return usable ? Object.freeze({ server: serverUrl, token: accountToken }) : undefined;
}

export const sameAccount = (first: AccountSession | undefined, second: AccountSession | undefined): boolean =>
  first !== undefined && first.server === second?.server && first.token === second.token;
