// The six digits that authenticator apps show (RFC 6238): they follow from a secret and the time.
import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';

const STEP = 30_000;
const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567';

/** The secret is in Base32: people type it in where no camera helps. */
export const newSecret = (): string => Array.from(randomBytes(32), (byte) => ALPHABET[byte & 31]).join('');

function bytesOf(secret: string): Buffer {
  const bits = Array.from(secret, (letter) => ALPHABET.indexOf(letter).toString(2).padStart(5, '0')).join('');
  return Buffer.from((bits.match(/.{8}/g) ?? []).map((byte) => Number.parseInt(byte, 2)));
}

function codeOfStep(secret: string, step: number): string {
  const counter = Buffer.alloc(8);
  counter.writeBigUInt64BE(BigInt(step));
  const digest = createHmac('sha1', bytesOf(secret)).update(counter).digest();
  const number = digest.readUInt32BE((digest.at(-1) ?? 0) & 15) & 0x7fff_ffff;
  return String(number % 1_000_000).padStart(6, '0');
}

export const authenticatorCode = (secret: string, at: number): string => codeOfStep(secret, Math.floor(at / STEP));

/**
 * The code's time step; phones may go half a minute wrong. Steps up to the last one that was taken don't count, unless
 * that is still to come: it was taken while the clocks were ahead, and no code would let its owner in until then.
 */
export function stepOf(code: string, secret: string, at: number, last: number): number | undefined {
  const now = Math.floor(at / STEP);
  const taken = last > now + 1 ? 0 : last;
  return [now - 1, now, now + 1].find(
    (step) => step > taken && timingSafeEqual(Buffer.from(codeOfStep(secret, step)), Buffer.from(code)),
  );
}

/** What the QR code holds. */
export function authenticatorUri(secret: string, username: string): string {
  const more = new URLSearchParams({ secret, issuer: 'Tivora', algorithm: 'SHA1', digits: '6', period: '30' });
  return `otpauth://totp/Tivora:${encodeURIComponent(username)}?${more}`;
}
