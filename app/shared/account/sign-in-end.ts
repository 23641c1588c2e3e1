/** How the last sign-in ended: by its user's wish, by the server, together with the account, or with a block. */
export type SignInEnd = 'signed-out' | 'expired' | 'deleted' | 'blocked';
export const SIGN_IN_ENDS: readonly unknown[] = ['signed-out', 'expired', 'deleted', 'blocked'] satisfies SignInEnd[];
