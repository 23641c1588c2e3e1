// Passwords are kept so that guessing takes long, also for anyone who has the database. That work runs on threads of
// Node's own: the chat goes on meanwhile.
import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { createFairQueue } from '../fair-queue.ts';

export interface Cost {
  readonly N: number;
  readonly r: number;
  readonly p: number;
}
const COST: Cost = { N: 32_768, r: 8, p: 3 };
const BYTES = 32;
/** In bytes: more than scrypt needs at this cost. */
const MEMORY = 2 ** 26;

/** Node has four threads for this, and reads files with them too. */
const enqueue = createFairQueue(3, 200);

const derive = (password: string, salt: Buffer, cost: Cost, line: string): Promise<Buffer> =>
  enqueue(
    line,
    () =>
      new Promise((done, fail) => {
        const options = { ...cost, maxmem: MEMORY };
        // One letter can be typed in two ways, and keyboards differ.
        scrypt(password.normalize('NFC'), salt, BYTES, options, (error, key) => (error ? fail(error) : done(key)));
      }),
  );

/**
 * Gives what is kept of a password: with it stands how it was made, so that this can change. The `line` is whose turn
 * it is.
 */
export async function sealPassword(password: string, line: string, cost = COST): Promise<string> {
  const salt = randomBytes(16);
  const key = await derive(password, salt, cost, line);
  return seal(cost, salt, key);
}
function seal({ N, r, p }: Cost, salt: Buffer, key: Buffer): string {
  return [N, r, p, salt.toString('base64'), key.toString('base64')].join(':');
}

/** Where there is no account, or none with a password, this is checked in its place: the answer takes as long. */
const NOBODY = seal(COST, randomBytes(16), randomBytes(BYTES));

export async function isPassword(password: string, sealed: string | null | undefined, line: string): Promise<boolean> {
  const [N, r, p, salt = '', key = ''] = (sealed ?? NOBODY).split(':');
  const cost = { N: Number(N), r: Number(r), p: Number(p) };
  const right = await derive(password, Buffer.from(salt, 'base64'), cost, line);
  return timingSafeEqual(right, Buffer.from(key, 'base64'));
}
