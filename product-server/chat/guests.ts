import { createHash } from 'node:crypto';

/** A guest is known again by a key that only their app has; the server keeps its hash. */
export const guestOf = (key: string): string =>
  `g:${createHash('sha256').update(`guest:${key}`).digest('hex').slice(0, 32)}`;
