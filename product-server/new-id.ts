import { randomBytes } from 'node:crypto';

/** An id for whatever the server makes. Nobody can guess it. */
export const newId = (): string => randomBytes(16).toString('hex');
