// Signing in, for the pages: they hand over what somebody typed, and never hold a token.
import { type Timers, timers } from '../../../platform/time/timers.ts';
import type { AuthenticatorChallenge } from '../../shared/account/account-actions.ts';
import { EMAIL_LENGTH, isCode, PASSWORD_BYTES } from '../../shared/account/account-limits.ts';
import type { SignInAction, SignInAnswer } from '../../shared/account/account-requests.ts';
import { ADDRESS_ACTIONS, type AddressActions } from '../../shared/account/address-suggestions.ts';
import type { SignInEnd } from '../../shared/account/sign-in-end.ts';
import { fieldsOf } from '../../shared/is-record.ts';
import type { Text } from '../../shared/texts/sources.ts';
import { UserError } from '../../shared/user-error.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { answer, type HandlersOf, nothing, unchecked } from '../windows/handlers.ts';
import type { AskAccount } from './account-endpoint.ts';
import { type CredentialVault, dropMisfit } from './credential-vault.ts';
import type { OneAtATime } from './one-at-a-time.ts';
import type { StoredSignIn } from './stored-sign-in.ts';

export interface SignInParts {
  readonly config: AppSettings;
  readonly ask: AskAccount;
  readonly vault: CredentialVault;
  readonly storedSignIn: StoredSignIn;
  readonly turn: OneAtATime;
  /** A token can be kept safely. */
  canSeal(): Promise<boolean>;
  cancelBrowserSignIn(): void;
  isQuitting(): boolean;
  saveDrafts(): Promise<void>;
  /** All pages go with the account. Anyone who would lose what they have typed there may want to stay. */
  mayLeave(): Promise<boolean>;
  switchProfile(end?: SignInEnd): void;
}

export interface SignInRequests {
  readonly requests: HandlersOf<'sign-in' | 'saved-login' | 'use-saved-login' | 'forget-saved-login'>;
  /** The server waits for an authenticator's code. */
  stepPending(): boolean;
  dropStep(): void;
}

/** The server's question for an authenticator's code, and what belongs to its answer. */
interface Step {
  readonly challenge: string;
  readonly server: string;
  readonly previousToken: string;
  readonly choice: PasswordChoice | undefined;
  cancel(): void;
}

interface PasswordChoice {
  readonly email: string;
  /** The password is there only if the user wants it kept. */
  readonly password?: string;
}

type SignInFields = Readonly<Record<string, unknown>>;

const ACTIONS: readonly unknown[] = [
  'register-code',
  'code-request',
  'code-resend',
  'code-login',
  'login',
  'authenticator-login',
  'password-reset-request',
  'password-reset-confirm',
] satisfies SignInAction[];
/** The server's own words. For a saved login they mean that the account has another password by now, or is gone. */
const NO_LONGER_FITS: Text = 'E-Mail-Adresse oder Passwort stimmt nicht.';
const WITHOUT_EMAIL: readonly unknown[] = ['authenticator-login', 'code-login', 'password-reset-confirm'];
const LONGEST = 65_536;
/** These actions don't wait for others, because somebody is typing. */
const ADDRESSES: readonly unknown[] = Object.keys(ADDRESS_ACTIONS);
const LONGEST_ADDRESS = 2048;

export function createSignInRequests(parts: SignInParts, clock: Timers = timers): SignInRequests {
  const { config, vault, storedSignIn, turn } = parts;
  let step: Step | undefined;
  const dropStep = () => {
    step?.cancel();
    step = undefined;
  };

  /** The step that this code answers. */
  function answeredStep({ challenge, code }: SignInFields): Step {
    const { serverUrl, accountToken } = config;
    if (
      step?.challenge === challenge &&
      step?.server === serverUrl &&
      step.previousToken === accountToken &&
      isCode(code)
    ) {
      return step;
    }
    throw new UserError('Bitte starte die Anmeldung neu und verwende den aktuellen Authenticator-Code.');
  }

  function remember({ authenticatorChallenge, expiresIn }: AuthenticatorChallenge, choice?: PasswordChoice): void {
    const cancel = clock.after(expiresIn * 1000, dropStep);
    step = {
      challenge: authenticatorChallenge,
      server: config.serverUrl,
      previousToken: config.accountToken,
      choice,
      cancel,
    };
  }

  /** Tells whether the password is kept on this computer now. A storage that fails keeps nobody from signing in. */
  function keep(choice: PasswordChoice | undefined): boolean {
    try {
      if (choice?.password) vault.save({ server: config.serverUrl, email: choice.email, password: choice.password });
      else if (choice) vault.forget();
      return Boolean(choice?.password);
    } catch {
      return false;
    }
  }

  async function enter(rawRequest: unknown): Promise<SignInAnswer<SignInAction>> {
    const signInFields = checkFields(rawRequest);
    // What was typed is for this server, however long its writer takes for their keyring.
    const server = config.serverUrl;
    if (!(await parts.canSeal())) {
      throw new UserError('Windows kann die Anmeldung momentan nicht sicher speichern.');
    }
    const authenticatorStep = signInFields.action === 'authenticator-login' ? answeredStep(signInFields) : undefined;
    parts.cancelBrowserSignIn();
    if (!authenticatorStep) dropStep();
    const choice = authenticatorStep ? authenticatorStep.choice : choiceIn(signInFields);

    const reply = await parts.ask(server, signInFields.action as SignInAction, signInFields);
    const signedIn = 'token' in reply ? reply : undefined;
    // Both are awaited before anything is decided, because everything may change meanwhile.
    const stays = signedIn && !(await parts.mayLeave());
    if (signedIn) await parts.saveDrafts();
    const late = parts.isQuitting() || config.serverUrl !== server;
    if (late || stays || step !== authenticatorStep) {
      if (signedIn) storedSignIn.giveBack({ server, token: signedIn.token });
      throw new UserError(
        late ? 'Der Server wurde inzwischen gewechselt. Bitte erneut anmelden.' : 'Die Anmeldung wurde abgebrochen.',
      );
    }
    if ('needsAuthenticator' in reply) remember(reply, choice);
    if (!signedIn) return reply;
    dropStep();
    storedSignIn.begin(server, signedIn);
    const credentialSaved = keep(choice);
    parts.switchProfile();
    return { credentialSaved };
  }

  const signIn = (asked: unknown) => turn.answer(() => enter(asked));

  return {
    stepPending: () => step !== undefined,
    dropStep,
    requests: {
      'sign-in': unchecked(async (rawRequest) => {
        const requestFields = fieldsOf(rawRequest);
        const { action } = requestFields;
        if (action === 'authenticator-cancel') {
          if (step?.challenge === requestFields.challenge) dropStep();
          return { ok: true };
        }
        const server = config.serverUrl;
        if (ADDRESSES.includes(action) && JSON.stringify(requestFields).length < LONGEST_ADDRESS) {
          return answer(async () => ({
            ...(await parts.ask(server, action as keyof AddressActions, requestFields)),
            ok: true,
          }));
        }
        if (action !== 'code-delivery-status') return signIn(rawRequest);
        const reply = await parts.ask(server, action, {});
        return config.serverUrl === server ? { ...reply, ok: true } : { ok: true, smsAvailable: false };
      }),
      'saved-login': { check: nothing, run: () => vault.status(config.serverUrl) },
      'use-saved-login': {
        check: nothing,
        async run() {
          if (turn.busy) return { ok: false, error: 'Bitte den laufenden Vorgang abwarten.' };
          const { email, password } = vault.read(config.serverUrl) ?? {};
          if (!email || !password) {
            return { ok: false, error: 'Keine sicher gespeicherte Anmeldung für diesen Server vorhanden.' };
          }
          const reply = await signIn({ action: 'login', email, password, rememberPassword: true });
          if (!reply.ok && reply.error === NO_LONGER_FITS) dropMisfit(vault);
          return reply as never;
        },
      },
      'forget-saved-login': {
        check: nothing,
        run() {
          try {
            vault.forget();
            return { ok: true };
          } catch {
            return { ok: false, error: 'Die gespeicherte Anmeldung konnte nicht entfernt werden.' };
          }
        },
      },
    },
  };
}

function checkFields(rawRequest: unknown): SignInFields {
  const signInFields = fieldsOf(rawRequest);
  const { action, email, password } = signInFields;
  const emailFits = typeof email === 'string' && email.length <= EMAIL_LENGTH;
  const passwordFits =
    password === undefined || (typeof password === 'string' && Buffer.byteLength(password) <= PASSWORD_BYTES);
  if (
    ACTIONS.includes(action) &&
    JSON.stringify(signInFields).length <= LONGEST &&
    (emailFits || WITHOUT_EMAIL.includes(action)) &&
    passwordFits
  ) {
    return signInFields;
  }
  throw new UserError('Bitte die Kontofelder prüfen.');
}

function choiceIn({ action, email, password, rememberPassword }: SignInFields): PasswordChoice | undefined {
  if (action !== 'login' || typeof rememberPassword !== 'boolean') return undefined;
  return { email: String(email), ...(rememberPassword ? { password: String(password) } : {}) };
}
