import { randomBytes } from 'node:crypto';

/** For whatever the server makes. Nobody can guess it. */
export const newId = (): string => randomBytes(16).toString('hex');
