import { hashOf } from './hash.ts';

/** The fingerprint of what somebody has seen. It comes back with their change, and tells whether that still holds. */
export const fingerprintOf = (...seen: readonly unknown[]): string => hashOf(JSON.stringify(seen)).slice(0, 32);
