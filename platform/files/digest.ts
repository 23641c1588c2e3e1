import { createHash } from 'node:crypto';

/** Gives hexadecimal digits. Several times as fast as `app/shared/sha256.ts`, which is for pages: they have no Node. */
export const sha256 = (content: string | Uint8Array): string => createHash('sha256').update(content).digest('hex');
