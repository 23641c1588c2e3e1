// A device that holds passkeys, made of a key and a counter. It can also lie.
import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import type { PasskeyAnswer, PasskeyQuestion } from '../app/shared/account/passkey-actions.ts';
import { PRODUCT_HOST } from '../app/shared/build-settings.ts';

type Value = number | string | Buffer | ReadonlyMap<number | string, Value>;
function cbor(value: Value): Buffer {
  const head = (kind: number, size: number) =>
    size < 24 ? Buffer.from([(kind << 5) | size]) : Buffer.from([(kind << 5) | 25, size >> 8, size & 255]);
  if (typeof value === 'number') return value < 0 ? head(1, -1 - value) : head(0, value);
  if (typeof value === 'string') return Buffer.concat([head(3, value.length), Buffer.from(value)]);
  if (Buffer.isBuffer(value)) return Buffer.concat([head(2, value.length), value]);
  return Buffer.concat([head(5, value.size), ...[...value].flat().map(cbor)]);
}
const sha256 = (text: string | Buffer) => createHash('sha256').update(text).digest();

export interface Lie {
  readonly host?: string;
  readonly origin?: string;
  readonly type?: string;
  readonly flags?: number;
  readonly counter?: number;
  readonly challenge?: string;
}

export interface MadeDevice {
  create(question: PasskeyQuestion, lie?: Lie): PasskeyAnswer;
  get(question: PasskeyQuestion, lie?: Lie): PasskeyAnswer;
}

export function createDevice(curve: 'P-256' | 'ed25519'): MadeDevice {
  const keys = curve === 'P-256' ? generateKeyPairSync('ec', { namedCurve: 'P-256' }) : generateKeyPairSync('ed25519');
  const { x = '', y = '' } = keys.publicKey.export({ format: 'jwk' });
  const bytes = (text: string) => Buffer.from(text, 'base64url');
  const key = new Map<number, Value>(
    curve === 'P-256'
      ? [
          [1, 2],
          [3, -7],
          [-1, 1],
          [-2, bytes(x)],
          [-3, bytes(y)],
        ]
      : [
          [1, 1],
          [3, -8],
          [-1, 6],
          [-2, bytes(x)],
        ],
  );
  const id = sha256(x).subarray(0, 16);
  let counter = 0;
  const answer = (question: PasskeyQuestion, usual: string, lie: Lie) => {
    const { challenge } = question.publicKey as { challenge: string };
    const { host = PRODUCT_HOST, origin = `https://${PRODUCT_HOST}`, type = usual, flags = 0x05 } = lie;
    const clientData = Buffer.from(JSON.stringify({ type, origin, challenge: lie.challenge ?? challenge }));
    const count = Buffer.alloc(4);
    count.writeUInt32BE(lie.counter ?? ++counter);
    return { clientData, data: Buffer.concat([sha256(host), Buffer.from([flags]), count]) };
  };
  const wire = (question: PasskeyQuestion, response: Readonly<Record<string, Buffer>>) => ({
    challengeToken: question.challengeToken,
    credential: {
      id: id.toString('base64url'),
      type: 'public-key',
      response: Object.fromEntries(
        Object.entries(response).map(([name, part]) => [name, part.toString('base64url')]),
      ) as unknown as PasskeyAnswer['credential']['response'],
    },
  });
  return {
    create(question: PasskeyQuestion, lie: Lie = {}) {
      const { clientData, data } = answer(question, 'webauthn.create', { flags: 0x45, ...lie });
      const authData = Buffer.concat([data, Buffer.alloc(16), Buffer.from([0, id.length]), id, cbor(key)]);
      const attestation = new Map<string, Value>([
        ['fmt', 'none'],
        ['attStmt', new Map()],
        ['authData', authData],
      ]);
      return wire(question, { clientDataJSON: clientData, attestationObject: cbor(attestation) });
    },
    get(question: PasskeyQuestion, lie: Lie = {}) {
      const { clientData, data } = answer(question, 'webauthn.get', lie);
      const signed = Buffer.concat([data, sha256(clientData)]);
      const signature = sign(curve === 'P-256' ? 'sha256' : null, signed, keys.privateKey);
      return wire(question, { clientDataJSON: clientData, authenticatorData: data, signature });
    },
  };
}
