// Accounts with a role from the console have to unlock it with a second factor, which they need in a test:
//   const factor = giveFactor(server, id, token);      it is set up, and this sign-in has unlocked the console
//   const factor = giveFactor(server, id);             it is set up, and the console asks for `factor.code()`
// Accounts with the role from the server's start (`--role`, `openAlone(open, ['Mira=owner'])`) need none. `server` is what
// `openAlone` or `startProductServer` gives.
import { authenticatorCode, newSecret } from '../product-server/account/authenticator.ts';
import type { Ground } from '../product-server/endpoint.ts';

export interface LaidFactor {
  /** The six digits of the app; each unlocks once, so the next call gives the next ones. */
  code(): string;
  readonly recoveryCodes: readonly string[];
}

export function giveFactor(
  { operators, clock = Date }: Pick<Ground, 'operators'> & { readonly clock?: Pick<Ground['clock'], 'now'> },
  account: string,
  token?: string,
): LaidFactor {
  const secret = newSecret();
  const recoveryCodes = Array.from({ length: 10 }, (_, at) => `code-${at}`);
  operators.factor.setUp(account, secret, 0, recoveryCodes);
  if (token) operators.unlocked.open({ token, rights: operators.rightsOf({ id: account }) });
  let at = 0;
  return {
    recoveryCodes,
    code() {
      at = Math.max(at + 30_000, clock.now());
      return authenticatorCode(secret, at);
    },
  };
}
