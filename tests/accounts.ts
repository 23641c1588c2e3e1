// Accounts that a test isn't about are laid by the server: nobody clicks them together.
import type { PersonalData } from '../app/shared/account/account-record.ts';
import { PRODUCT_HOST } from '../app/shared/build-settings.ts';
import { createFetch } from '../platform/network/client.ts';
import type { HostMapping } from '../platform/network/host-mapping.ts';
import { authenticatorCode, newSecret } from '../product-server/account/authenticator.ts';
import { sealPassword } from '../product-server/account/passwords.ts';
import type { ProductServer } from '../product-server/server.ts';
import { until } from './waiting.ts';

export interface LaidAccount {
  readonly id: string;
  readonly username: string;
  readonly email: string;
  readonly password: string;
  /** The six digits of its authenticator app; each lets in once, so the next call gives the next ones. */
  authenticatorCode(): string;
}

export const PERSONAL_DATA: PersonalData = {
  birthDate: '1990-05-23',
  firstName: 'Mira',
  lastName: 'Wolff',
  street: '',
  houseNumber: '',
  addressLine2: '',
  postalCode: '',
  city: '',
  country: '',
};

/** Lays an account. Its password is sealed so lightly that checking it takes no time. */
export async function layAccount(
  { accounts, levels }: Pick<ProductServer, 'accounts' | 'levels'>,
  username: string,
  options: {
    readonly authenticator?: boolean;
    readonly profile?: Partial<PersonalData>;
    /** New levels interrupt only the roads that are about them. */
    readonly celebrates?: boolean;
  } = {},
): Promise<LaidAccount> {
  const email = `${username.toLowerCase()}@post.example`;
  const password = `${username} mag Tee`;
  const profile = { ...PERSONAL_DATA, ...options.profile };
  const sealed = await sealPassword(password, username, { N: 2, r: 1, p: 1 });
  const { id } = accounts.add({ username, email, password: sealed, profile });
  const authenticator = options.authenticator ? newSecret() : null;
  accounts.change(id, { authenticator });
  if (!options.celebrates) levels.keepQuiet(id);
  let at = 0;
  return {
    id,
    username,
    email,
    password,
    authenticatorCode() {
      at = Math.max(at + 30_000, Date.now());
      return authenticatorCode(authenticator ?? '', at);
    },
  };
}

/** The code in the newest mail to the address, once one is there that differs from the last. */
export const mailedCode = (
  { mailbox }: Pick<ProductServer, 'mailbox'>,
  email: string,
  last?: string,
): Promise<string> =>
  until(() => {
    const code = mailbox.latest(email)?.code;
    return code !== last && code;
  });

/** Asks a running server as this account, without an app around it. */
export const askAs = (server: ProductServer, id: string) => askWith(server.mapping, server.accounts.signIn(id).token);

/** Asks with a sign-in that is there already, also a server in another process. */
export function askWith(mapping: HostMapping, token: string) {
  const fetch = createFetch(mapping);
  const headers = { Authorization: `Bearer ${token}` };
  return async (action: string, fields: object = {}) => {
    const body = JSON.stringify({ action, anonymous: false, ...fields });
    const url = `https://${PRODUCT_HOST}/layers.php`;
    const reply = await fetch({ url, method: 'POST', headers, body, timeout: 60_000, limit: 1_000_000 });
    return { status: reply.status, ...JSON.parse(reply.body.toString()) };
  };
}
