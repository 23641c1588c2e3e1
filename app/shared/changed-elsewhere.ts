// The same words may be open on two devices. Whoever changes them tells in which version they had them in view: what
// was written elsewhere since is taken away by nobody who doesn't know of it.
import { sha256 } from './sha256.ts';
import type { Text } from './texts/sources.ts';

/**
 * The server refuses with this text once: anyone who saves again then has decided. Apps of any age know the refusal by
 * these very words.
 */
export const CHANGED_ELSEWHERE =
  'Du hast diesen Beitrag inzwischen woanders geändert. Speichere noch einmal, wenn gelten soll, was hier steht.' satisfies Text;

/** Tells two states of the same thing apart. */
export const versionOf = (...values: readonly unknown[]): string => sha256(JSON.stringify(values));
