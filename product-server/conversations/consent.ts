// What people let others do to them.

export interface Consent {
  mayWrite(from: string, to: string): boolean;
  mayInvite(from: string, to: string): boolean;
}
