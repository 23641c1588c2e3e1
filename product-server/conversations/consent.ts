// What people let others do to them.

export interface Consent {
  mayWrite(from: string, to: string): boolean;
  mayInvite(from: string, to: string): boolean;
}

/** Nobody can choose yet. */
export const EVERYONE: Consent = { mayWrite: () => true, mayInvite: () => true };
