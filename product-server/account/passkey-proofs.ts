// Whether a device really answered, for this site and to this very question. What it signs are its own data and the
// hash of what the browser says about the page.
import { createHash, createPublicKey, type JsonWebKey, type KeyObject, verify } from 'node:crypto';
import type { PasskeyAnswer } from '../../app/shared/account/passkey-actions.ts';
import { PRODUCT_HOST } from '../../app/shared/build-settings.ts';
import { recordIn } from '../../app/shared/is-record.ts';
import { Refused } from '../endpoint.ts';
import { type Cbor, CborError, readCbor } from './cbor.ts';

export const ORIGIN = `https://${PRODUCT_HOST}`;
/** The algorithms in the order of preference: ES256, EdDSA, RS256. */
export const ALGORITHMS = [-7, -8, -257] as const;

/** The flags that say that somebody was there, and that the device made sure that it was its owner. */
const OWNER = 0x05;
const HAS_KEY = 0x40;

export const wrongPasskey = (): Refused => new Refused('Der Passkey konnte nicht bestätigt werden.', 403);

const sha256 = (bytes: Buffer) => createHash('sha256').update(bytes).digest();
const bytesOf = (text = '') => Buffer.from(text, 'base64url');

export interface NewPasskey {
  readonly credentialId: string;
  /** The public key as `verify` takes it: DER in base64. */
  readonly key: string;
  readonly counter: number;
}

/** Gives what the device tells of itself, once page, question and owner are right. */
function deviceData(clientData: Buffer, data: Buffer, type: 'webauthn.create' | 'webauthn.get', challenge: string) {
  const told = recordIn(clientData.toString('utf8'));
  const right =
    told?.type === type && told.challenge === challenge && told.origin === ORIGIN && told.crossOrigin !== true;
  if (!right || data.length < 37 || !data.subarray(0, 32).equals(sha256(Buffer.from(PRODUCT_HOST)))) {
    throw wrongPasskey();
  }
  const flags = data.readUInt8(32);
  if ((flags & OWNER) !== OWNER) throw wrongPasskey();
  return { flags, counter: data.readUInt32BE(33) };
}

export function newPasskey({ response }: PasskeyAnswer['credential'], challenge: string): NewPasskey {
  try {
    const { value } = readCbor(bytesOf(response.attestationObject));
    const data = value instanceof Map ? value.get('authData') : undefined;
    if (!Buffer.isBuffer(data)) throw wrongPasskey();
    const { flags, counter } = deviceData(bytesOf(response.clientDataJSON), data, 'webauthn.create', challenge);
    if (!(flags & HAS_KEY)) throw wrongPasskey();
    const length = data.readUInt16BE(53);
    const id = data.subarray(55, 55 + length);
    const key = keyIn(readCbor(data, 55 + length).value);
    return {
      credentialId: id.toString('base64url'),
      key: key.export({ type: 'spki', format: 'der' }).toString('base64'),
      counter,
    };
  } catch (error) {
    if (error instanceof CborError || error instanceof RangeError) throw wrongPasskey();
    throw error;
  }
}

/** Keys come as maps with numbers for names (RFC 9053). */
function keyIn(value: Cbor): KeyObject {
  const map = value instanceof Map ? value : new Map<Cbor, Cbor>();
  const text = (name: number) => {
    const part = map.get(name);
    return Buffer.isBuffer(part) ? part.toString('base64url') : '';
  };
  const forms: Readonly<Record<string, JsonWebKey>> = {
    '-7 2 1': { kty: 'EC', crv: 'P-256', x: text(-2), y: text(-3) },
    '-8 1 6': { kty: 'OKP', crv: 'Ed25519', x: text(-2) },
  };
  const [algorithm, type, curve] = [map.get(3), map.get(1), map.get(-1)];
  const rsa = algorithm === -257 && type === 3 ? { kty: 'RSA', n: text(-1), e: text(-2) } : undefined;
  const form = rsa ?? forms[`${algorithm} ${type} ${curve}`];
  if (!form) throw wrongPasskey();
  try {
    return createPublicKey({ key: form, format: 'jwk' });
  } catch {
    throw wrongPasskey();
  }
}

/** Gives the device's counter. A counter that stands still on a device that counts is a copy's. */
export function checkPasskey(
  { response }: PasskeyAnswer['credential'],
  challenge: string,
  storedPasskey: { readonly key: string; readonly counter: number },
): number {
  const [clientData, data] = [bytesOf(response.clientDataJSON), bytesOf(response.authenticatorData)];
  const { counter } = deviceData(clientData, data, 'webauthn.get', challenge);
  const key = createPublicKey({ key: Buffer.from(storedPasskey.key, 'base64'), format: 'der', type: 'spki' });
  const algorithm = key.asymmetricKeyType === 'ed25519' ? null : 'sha256';
  const signed = Buffer.concat([data, sha256(clientData)]);
  const counts = counter > 0 || storedPasskey.counter > 0;
  if (!verify(algorithm, signed, key, bytesOf(response.signature)) || (counts && counter <= storedPasskey.counter)) {
    throw wrongPasskey();
  }
  return counter;
}
