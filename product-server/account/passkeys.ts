// Signing in with a passkey: the device is one proof, and that its owner unlocked it the other.
import { object, string } from 'valibot';
import { HAND_OFF_EXPIRES } from '../../app/shared/account/account-limits.ts';
import type { PasskeyActions } from '../../app/shared/account/passkey-actions.ts';
import { PRODUCT_HOST } from '../../app/shared/build-settings.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { migrate } from '../migrations.ts';
import { createRateLimit, LEFT_BY_STRANGERS } from '../rate-limits.ts';
import { seconds } from '../seconds.ts';
import type { AccountAnswers } from './actions.ts';
import { ALGORITHMS, checkPasskey, newPasskey, wrongPasskey } from './passkey-proofs.ts';
import { createPasskeyQuestions, namedPasskey, passkeyAnswer } from './passkey-questions.ts';
import { password } from './schemas.ts';

/** The most passkeys of one account. */
const MOST = 20;

const STEPS = [
  `CREATE TABLE passkeys (
    id TEXT PRIMARY KEY, account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, key TEXT NOT NULL,
    counter INTEGER NOT NULL, created INTEGER NOT NULL, used INTEGER
  ) WITHOUT ROWID;
  CREATE INDEX passkeys_of ON passkeys (account, created);`,
];

export const migratePasskeys = (database: Ground['database']): void => migrate(database, 'passkeys', STEPS);

export function passkeyAnswers({
  accounts,
  clock,
  database,
  proofs,
}: Ground): Pick<AccountAnswers, keyof PasskeyActions> {
  const findAllOf = database.prepare('SELECT id, created, used FROM passkeys WHERE account = ? ORDER BY created');
  const find = database.prepare('SELECT account, key, counter FROM passkeys WHERE id = ?');
  const add = database.prepare('INSERT OR IGNORE INTO passkeys VALUES (?, ?, ?, ?, ?, NULL)');
  const use = database.prepare('UPDATE passkeys SET counter = ?, used = ? WHERE id = ?');
  const remove = database.prepare('DELETE FROM passkeys WHERE id = ? AND account = ?');

  /** Questions are for the account that adds a passkey, and for nobody where somebody signs in. */
  const { ask, answered } = createPasskeyQuestions(clock);
  const fromNetwork = createRateLimit(clock, LEFT_BY_STRANGERS, HAND_OFF_EXPIRES * 1000);

  return {
    'passkey-login-options': {
      takes: object({}),
      run(_, { network }) {
        fromNetwork.pass(network, 'Der Server ist ausgelastet.');
        return ask('', { rpId: PRODUCT_HOST, allowCredentials: [], userVerification: 'required' });
      },
    },
    'passkey-login-verify': {
      takes: passkeyAnswer,
      run({ challengeToken, credential }) {
        const challenge = answered(challengeToken, '');
        const known = find.get(credential.id) as { account: string; key: string; counter: number } | undefined;
        const { userHandle } = credential.response;
        const owner = userHandle ? Buffer.from(userHandle, 'base64url').toString('hex') : known?.account;
        if (!known || owner !== known.account) throw wrongPasskey();
        use.run(checkPasskey(credential, challenge, known), clock.now(), credential.id);
        return accounts.signIn(known.account);
      },
    },
    'passkey-register-options': {
      takes: object({ currentPassword: password }),
      async run({ currentPassword }, { member }) {
        const { id, username } = await proofs.own(member, currentPassword);
        const known = findAllOf.all(id);
        if (known.length >= MOST) throw new Refused('Entferne zuerst einen Passkey, den du nicht mehr brauchst.', 409);
        return ask(id, {
          rp: { id: PRODUCT_HOST, name: 'Tivora' },
          user: { id: Buffer.from(id, 'hex').toString('base64url'), name: username, displayName: username },
          pubKeyCredParams: ALGORITHMS.map((alg) => ({ type: 'public-key', alg })),
          excludeCredentials: known.map((passkey) => namedPasskey(passkey.id)),
          authenticatorSelection: { residentKey: 'required', requireResidentKey: true, userVerification: 'required' },
          attestation: 'none',
        });
      },
    },
    'passkey-register-verify': {
      takes: passkeyAnswer,
      run({ challengeToken, credential }, { member }) {
        const { credentialId, key, counter } = newPasskey(credential, answered(challengeToken, member.id));
        if (!add.run(credentialId, member.id, key, counter, clock.now()).changes) throw wrongPasskey();
        return {};
      },
    },
    'passkey-list': {
      takes: object({}),
      run: (_, { member }) => ({
        passkeys: findAllOf.all(member.id).map(({ id, created, used }) => ({
          credentialId: String(id),
          createdAt: seconds(created),
          lastUsedAt: used === null ? null : seconds(used),
        })),
      }),
    },
    'passkey-remove': {
      takes: object({ credentialId: string(), currentPassword: password }),
      async run({ credentialId, currentPassword }, { member }) {
        const { id } = await proofs.own(member, currentPassword);
        remove.run(credentialId, id);
        return {};
      },
    },
  };
}
