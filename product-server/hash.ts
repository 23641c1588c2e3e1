import { hash } from 'node:crypto';

/** What lets people in, such as a token, is kept as its hash alone. */
export const hashOf = (secret: string): string => hash('sha256', secret);
