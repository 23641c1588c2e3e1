// The console's own passkeys. Neither do they sign anybody in, nor does a passkey of the account unlock anything here.
import { createHash } from 'node:crypto';
import type { PasskeyAnswer, PasskeyQuestion } from '../../../app/shared/account/passkey-actions.ts';
import { PRODUCT_HOST } from '../../../app/shared/build-settings.ts';
import type { ConsolePasskey } from '../../../app/shared/console/factor-actions.ts';
import { ALGORITHMS, checkPasskey, newPasskey, wrongPasskey } from '../../account/passkey-proofs.ts';
import { createPasskeyQuestions, namedPasskey } from '../../account/passkey-questions.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import { migrate } from '../../migrations.ts';
import { seconds } from '../../seconds.ts';
import type { Operator } from '../operators.ts';

/** The most passkeys of one account. */
const MOST = 20;

type Asking = Pick<Operator, 'member' | 'token'>;

export interface ConsolePasskeys {
  of(account: string): ConsolePasskey[];
  /** Asks for an answer that holds for this purpose alone, and for the sign-in that asked. */
  ask(operator: Asking, purpose: string): PasskeyQuestion;
  confirm(operator: Asking, purpose: string, answer: PasskeyAnswer): void;
  askForNew(operator: Asking): PasskeyQuestion;
  add(operator: Asking, label: string, answer: PasskeyAnswer): string;
  rename(account: string, id: string, label: string): void;
  remove(account: string, id: string): void;
}

const STEPS = [
  `CREATE TABLE console_passkeys (
    id TEXT PRIMARY KEY, account TEXT NOT NULL REFERENCES console_factors ON DELETE CASCADE, key TEXT NOT NULL,
    counter INTEGER NOT NULL, label TEXT NOT NULL, created INTEGER NOT NULL, used INTEGER
  ) WITHOUT ROWID;
  CREATE INDEX console_passkeys_of ON console_passkeys (account, created);`,
];

export const migrateConsolePasskeys = (database: Ground['database']): void =>
  migrate(database, 'console-passkeys', STEPS);

/**
 * Devices keep one passkey for each user of a site: with the account's own id, this passkey would take the place of the
 * one that signs in.
 */
const userOf = (account: string) => createHash('sha256').update(`console ${account}`).digest('base64url');

/** Refuses wrong answers with a 400: a 403 would make the page ask for its rights anew. */
function asWrongInput<T>(work: () => T): T {
  try {
    return work();
  } catch (error) {
    throw error instanceof Refused ? Refused.of(error.message, 400) : error;
  }
}

export function openConsolePasskeys({ database, clock }: Pick<Ground, 'database' | 'clock'>): ConsolePasskeys {
  const listPasskeys = database.prepare('SELECT * FROM console_passkeys WHERE account = ? ORDER BY created');
  const find = database.prepare('SELECT key, counter FROM console_passkeys WHERE id = ? AND account = ?');
  const add = database.prepare('INSERT OR IGNORE INTO console_passkeys VALUES (?, ?, ?, ?, ?, ?, NULL)');
  const use = database.prepare('UPDATE console_passkeys SET counter = ?, used = ? WHERE id = ?');
  const rename = database.prepare('UPDATE console_passkeys SET label = ? WHERE id = ? AND account = ?');
  const remove = database.prepare('DELETE FROM console_passkeys WHERE id = ? AND account = ?');
  const { ask, answered } = createPasskeyQuestions(clock);
  const descriptorsOf = (account: string) => listPasskeys.all(account).map(({ id }) => namedPasskey(id));
  const refuseMissing = (changes: number | bigint) => {
    if (!changes) throw Refused.of('Diesen Passkey gibt es nicht mehr.', 409);
  };

  return {
    of: (account) =>
      listPasskeys.all(account).map(({ id, label, created, used }) => ({
        credentialId: String(id),
        label: String(label),
        createdAt: seconds(created),
        ...(used === null ? {} : { lastUsedAt: seconds(used) }),
      })),
    ask: ({ member, token }, purpose) =>
      ask(`${token} ${purpose}`, {
        rpId: PRODUCT_HOST,
        allowCredentials: descriptorsOf(member.id),
        userVerification: 'required',
      }),
    confirm: ({ member, token }, purpose, { challengeToken, credential }) =>
      asWrongInput(() => {
        const challenge = answered(challengeToken, `${token} ${purpose}`);
        const passkey = find.get(credential.id, member.id) as { key: string; counter: number } | undefined;
        if (!passkey) throw wrongPasskey();
        use.run(checkPasskey(credential, challenge, passkey), clock.now(), credential.id);
      }),
    askForNew({ member, token }) {
      const excludeCredentials = descriptorsOf(member.id);
      if (excludeCredentials.length >= MOST) {
        throw Refused.of('Entferne zuerst einen Passkey, den du nicht mehr brauchst.', 409);
      }
      const name = `${member.username} · Control Room`;
      return ask(`${token} new`, {
        rp: { id: PRODUCT_HOST, name: 'Tivora Control Room' },
        user: { id: userOf(member.id), name, displayName: name },
        pubKeyCredParams: ALGORITHMS.map((alg) => ({ type: 'public-key', alg })),
        excludeCredentials,
        // The server names the passkeys that it knows: no device has to keep a list of them.
        authenticatorSelection: { residentKey: 'discouraged', userVerification: 'required' },
        attestation: 'none',
      });
    },
    add: ({ member, token }, label, { challengeToken, credential }) =>
      asWrongInput(() => {
        const { credentialId, key, counter } = newPasskey(credential, answered(challengeToken, `${token} new`));
        if (!add.run(credentialId, member.id, key, counter, label, clock.now()).changes) throw wrongPasskey();
        return credentialId;
      }),
    rename: (account, id, label) => refuseMissing(rename.run(label, id, account).changes),
    remove: (account, id) => refuseMissing(remove.run(id, account).changes),
  };
}
