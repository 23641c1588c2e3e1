// How people come in: by registering, by a mailed code, by their password.
import { check, exactOptional, literal, object, picklist, pipe, string } from 'valibot';
import type { CodeSent } from '../../app/shared/account/account-actions.ts';
import type { InstitutionFacts } from '../../app/shared/membership/institutions.ts';
import type { Caller } from '../actions.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { institutionSchema } from '../membership/institution-answers.ts';
import { inTransaction } from '../migrations.ts';
import type { OwnersRateLimit } from '../rate-limits.ts';
import type { NewAccount } from './accounts.ts';
import type { AccountAnswers } from './actions.ts';
import { createCodes, wrongCode } from './codes.ts';
import { knownAddressMail, registrationMail, resetMail, signInMail } from './mails.ts';
import { sealPassword } from './passwords.ts';
import {
  challenge,
  code,
  email,
  noSms,
  password,
  passwordTwice,
  profile,
  requestId,
  sameTwice,
  username,
} from './schemas.ts';

type SignInAnswers = Pick<
  AccountAnswers,
  | 'code-delivery-status'
  | 'register-code'
  | 'code-resend'
  | 'code-request'
  | 'code-login'
  | 'login'
  | 'authenticator-login'
  | 'authenticator-cancel'
  | 'password-reset-request'
  | 'password-reset-confirm'
>;

const NEXT_STEP = 'Eine E-Mail mit dem nächsten Schritt ist unterwegs.';

type Asker = Pick<Caller, 'network' | 'language'>;

/** An account that speaks for an institution begins together with it. */
interface NewMember extends NewAccount {
  readonly institution: InstitutionFacts | undefined;
}

export function signInAnswers(
  { accounts, clock, database, mail, membership, proofs }: Ground,
  mails: OwnersRateLimit,
): SignInAnswers {
  const registrations = createCodes<NewMember>(clock, mails);
  const signIns = createCodes<true>(clock, mails);
  const resets = createCodes<true>(clock, mails);

  /** An address with an account gets a mail too, and the reply is the same. */
  function register(to: string, { network, language }: Asker, account: NewMember | undefined): CodeSent {
    const { code, reply } = registrations.ask({ email: to, network }, account);
    void mail(account ? registrationMail(to, code, language) : knownAddressMail(to, language));
    return { ...reply, message: NEXT_STEP };
  }
  const sendCode = (
    kind: typeof signIns,
    to: string,
    { network, language }: Asker,
    mailWith: typeof signInMail,
  ): CodeSent => {
    const known = accounts.byEmail(to);
    const { code, reply } = kind.ask({ email: to, network }, known && true);
    if (known) void mail(mailWith(to, code, language));
    return { ...reply, message: 'Wenn es zu dieser Adresse ein Konto gibt, ist dein Code unterwegs.' };
  };
  function ownerOf(kind: typeof signIns, id: string, code: string, network: string) {
    const account = accounts.byEmail(kind.check(id, code, network).email);
    if (!account) throw wrongCode();
    return account;
  }

  return {
    'code-delivery-status': {
      takes: object({}),
      run: () => ({ smsAvailable: false, ...membership.institutions.pilot() }),
    },
    'register-code': {
      takes: pipe(
        object({
          email,
          username,
          ...passwordTwice,
          profileVersion: literal(2),
          profile,
          accountType: picklist(['private', 'organization']),
          organization: exactOptional(institutionSchema),
          honeypot: exactOptional(string()),
        }),
        sameTwice(),
        check(({ accountType, organization }) => (accountType === 'organization') === (organization !== undefined)),
      ),
      async run({ email, username, password, profile, honeypot, organization: institution }, asker) {
        const { network } = asker;
        // Only machines fill in this field: they hear what all hear, and nothing happens.
        if (honeypot) return { ...registrations.pretend(), message: NEXT_STEP };
        accounts.refuseTaken(username);
        if (institution) membership.institutions.refuseNew();
        registrations.refuseTooOften(email, network);
        const account = { email, username, password: await sealPassword(password, network), profile, institution };
        return register(email, asker, accounts.byEmail(email) ? undefined : account);
      },
    },
    'code-resend': {
      takes: object({ email, requestId }),
      run({ email, requestId }, asker) {
        const before = registrations.find(requestId);
        if (before?.email !== email) throw new Refused('Bitte beginne die Registrierung noch einmal.', 403);
        return register(email, asker, before.purpose);
      },
    },
    'code-request': {
      takes: object({ email, delivery: noSms }),
      run: ({ email }, asker) => sendCode(signIns, email, asker, signInMail),
    },
    'code-login': {
      takes: pipe(
        object({
          requestId,
          code,
          password: exactOptional(passwordTwice.password),
          passwordConfirmation: exactOptional(passwordTwice.passwordConfirmation),
        }),
        sameTwice(),
      ),
      async run({ requestId, code, password }, { network }) {
        if (registrations.find(requestId)) {
          const made = registrations.usedBy(requestId, code);
          // The first answer was lost, and the account is there: a refused code would tell its owner the contrary.
          if (made) accounts.refuseKnown(made);
          const { purpose } = registrations.check(requestId, code, network);
          if (!purpose) throw wrongCode();
          const { institution, ...account } = purpose;
          const { id } = inTransaction(database, () => {
            const added = accounts.add(account);
            if (institution) membership.institutions.create(added.id, institution);
            return added;
          });
          registrations.use(requestId);
          return accounts.signIn(id);
        }
        const account = ownerOf(signIns, requestId, code, network);
        if (account.password === null) {
          if (password === undefined)
            return { needsPassword: true, message: 'Lege jetzt ein Passwort für dein Konto fest.' };
          const sealed = await sealPassword(password, network);
          // Somebody else may have been quicker.
          const { id } = ownerOf(signIns, requestId, code, network);
          signIns.use(requestId);
          return accounts.signInAnew(id, { password: sealed });
        }
        signIns.use(requestId);
        return proofs.enter(account);
      },
    },
    login: {
      takes: object({ email, password }),
      run: async ({ email, password }, { network }) => proofs.enter(await proofs.signIn(email, password, network)),
    },
    'authenticator-login': {
      takes: object({ challenge, code }),
      run: ({ challenge, code }) => proofs.answer(challenge, code),
    },
    'authenticator-cancel': {
      takes: object({ challenge }),
      run({ challenge }) {
        proofs.giveUp(challenge);
        return {};
      },
    },
    'password-reset-request': {
      takes: object({ email }),
      run: ({ email }, asker) => sendCode(resets, email, asker, resetMail),
    },
    'password-reset-confirm': {
      takes: pipe(object({ requestId, code, ...passwordTwice }), sameTwice()),
      async run({ requestId, code, password }, { network }) {
        const passwordChanged = { message: 'Dein neues Passwort gilt. Melde dich jetzt damit an.' } as const;
        const before = resets.usedBy(requestId, code);
        // When this is sent again after a lost answer, the new password holds already.
        if (before && (await proofs.signIn(before, password, network).catch(() => undefined))) return passwordChanged;
        ownerOf(resets, requestId, code, network);
        const sealed = await sealPassword(password, network);
        const account = ownerOf(resets, requestId, code, network);
        resets.use(requestId);
        accounts.signOutEverywhere(account.id, { password: sealed });
        proofs.forgive(account, network);
        return passwordChanged;
      },
    },
  };
}
