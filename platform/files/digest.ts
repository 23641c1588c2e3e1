import { createHash } from 'node:crypto';

/** Of a whole file or text, in hexadecimal digits: several times as fast as `app/shared/sha256.ts`, which pages need. */
export const sha256 = (content: string | Uint8Array): string => createHash('sha256').update(content).digest('hex');
