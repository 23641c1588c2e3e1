/**
 * How the last sign-in ended: by its user's wish, by the server, together with the account, or with a block, which may
 * be over by now.
 */
export type SignInEnd = 'signed-out' | 'expired' | 'deleted' | 'blocked' | 'unblocked';
export const SIGN_IN_ENDS: readonly unknown[] = [
  'signed-out',
  'expired',
  'deleted',
  'blocked',
  'unblocked',
] satisfies SignInEnd[];
