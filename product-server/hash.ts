import { hash } from 'node:crypto';

/** All that is kept of what lets people in. */
export const hashOf = (secret: string): string => hash('sha256', secret);
