/** How the last sign-in ended: by its user's wish, by the server, or together with the account. */
export type SignInEnd = 'signed-out' | 'expired' | 'deleted';
export const SIGN_IN_ENDS: readonly unknown[] = ['signed-out', 'expired', 'deleted'] satisfies SignInEnd[];
