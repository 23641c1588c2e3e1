// What somebody who is signed in does with their account.
import { object, pipe, string } from 'valibot';
import { type Ground, type Member, Refused } from '../endpoint.ts';
import { createExpiringMap } from '../expiring-map.ts';
import type { OwnersRateLimit } from '../rate-limits.ts';
import type { Account } from './accounts.ts';
import type { AccountAnswers } from './actions.ts';
import { authenticatorUri, newSecret, stepOf } from './authenticator.ts';
import { createCodes, wrongCode } from './codes.ts';
import { knownAddressMail, newAddressMail, oldAddressMail } from './mails.ts';
import { sealPassword } from './passwords.ts';
import { code, email, password, passwordTwice, profile, requestId, sameTwice } from './schemas.ts';

type OwnAnswers = Pick<
  AccountAnswers,
  | 'me'
  | 'logout'
  | 'profile-read'
  | 'profile'
  | 'password'
  | 'email-change-request'
  | 'email-change-confirm'
  | 'delete'
  | 'authenticator-begin'
  | 'authenticator-confirm'
  | 'authenticator-remove'
>;

const SETUP_LIFETIME = 600_000;

export function ownAccountAnswers({ accounts, clock, mail, proofs }: Ground, mails: OwnersRateLimit): OwnAnswers {
  /** A change of the address takes two codes, one from the old address and one from the new. */
  const newAddresses = createCodes<{ readonly id: string; readonly email: string }>(clock, mails);
  const unconfirmedSecrets = createExpiringMap<string>(clock, SETUP_LIFETIME);
  const accountOf = ({ id }: Member) => accounts.find(id) as Account;

  return {
    me: { takes: object({}), run: (_, { member }) => ({ user: member }) },
    logout: {
      takes: object({}),
      run(_, { token }) {
        accounts.signOut(token);
        return {};
      },
    },
    'profile-read': { takes: object({}), run: (_, { member }) => ({ profile: accountOf(member).profile }) },
    profile: {
      takes: object({ profile }),
      run({ profile }, { member }) {
        const { firstName, lastName } = accountOf(member).profile;
        if (profile.firstName !== firstName || profile.lastName !== lastName) {
          throw new Refused('Vor- und Nachname lassen sich nicht mehr ändern.', 403);
        }
        return { user: accounts.recordOf(accounts.change(member.id, { profile })) };
      },
    },
    password: {
      takes: pipe(object({ currentPassword: password, ...passwordTwice }), sameTwice()),
      async run({ currentPassword, password }, { member }) {
        const sealed = await sealPassword(password, member.id);
        // When this is sent again after a lost answer, the new password holds already.
        const { id } = await proofs.own(member, currentPassword, password);
        return accounts.signInAnew(id, { password: sealed });
      },
    },
    'email-change-request': {
      takes: object({ email, currentPassword: password }),
      async run({ email, currentPassword }, { member, network, language }) {
        const { id, email: old } = await proofs.own(member, currentPassword);
        if (email === old) throw new Refused('Das ist schon deine E-Mail-Adresse.');
        newAddresses.refuseTooOften(email, network);
        const existingAccount = accounts.byEmail(email);
        const { code, reply } = newAddresses.ask(
          { email: old, network },
          existingAccount ? undefined : { id, email },
          12,
        );
        mails.count(email, network);
        void mail(oldAddressMail(old, code.slice(0, 6), language));
        void mail(existingAccount ? knownAddressMail(email, language) : newAddressMail(email, code.slice(6), language));
        return {
          ...reply,
          message: 'Zwei E-Mails sind unterwegs: eine an deine bisherige und eine an die neue Adresse.',
        };
      },
    },
    'email-change-confirm': {
      takes: object({ requestId, oldCode: code, newCode: code }),
      run({ requestId, oldCode, newCode }, { member, network }) {
        const { purpose, email: old } = newAddresses.check(requestId, oldCode + newCode, network);
        if (purpose?.id !== member.id || old !== member.email) throw wrongCode();
        accounts.refuseKnown(purpose.email);
        newAddresses.use(requestId);
        return accounts.signInAnew(member.id, { email: purpose.email });
      },
    },
    delete: {
      takes: object({ currentPassword: password, confirmUsername: string() }),
      async run({ currentPassword, confirmUsername }, { member }) {
        if (confirmUsername !== member.username) throw new Refused('Bitte gib deinen Benutzernamen genau so ein.');
        accounts.remove((await proofs.own(member, currentPassword)).id);
        return {};
      },
    },

    'authenticator-begin': {
      takes: object({ currentPassword: password }),
      async run({ currentPassword }, { member }) {
        const { id, username, authenticator } = await proofs.own(member, currentPassword);
        if (authenticator) throw new Refused('Für dieses Konto ist schon eine Authenticator-App eingerichtet.', 409);
        const secret = newSecret();
        unconfirmedSecrets.set(id, secret);
        return { secret, uri: authenticatorUri(secret, username) };
      },
    },
    'authenticator-confirm': {
      takes: object({ code }),
      run({ code }, { member: { id } }) {
        const secret = unconfirmedSecrets.get(id);
        // After a lost answer, the same request comes again.
        if (secret && secret === accounts.find(id)?.authenticator) return {};
        if (!secret) throw new Refused('Bitte beginne die Einrichtung der Authenticator-App noch einmal.', 403);
        const authenticatorStep = stepOf(code, secret, clock.now(), 0);
        if (!authenticatorStep) throw new Refused('Der Code aus der Authenticator-App stimmt nicht.', 403);
        accounts.change(id, { authenticator: secret, authenticatorStep });
        return {};
      },
    },
    'authenticator-remove': {
      takes: object({ currentPassword: password, code }),
      async run({ currentPassword, code }, { member }) {
        const account = await proofs.own(member, currentPassword);
        // When this is sent again after a lost answer, the app is off already.
        if (account.authenticator === null) return {};
        proofs.authenticator(account, code);
        accounts.change(account.id, { authenticator: null });
        unconfirmedSecrets.delete(account.id);
        return {};
      },
    },
  };
}
