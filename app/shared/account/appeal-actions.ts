// People who were shut out can object, and read the answers. An account proves itself with its password each time, a
// guest with the key of their app.
import type { Traits } from '../action-traits.ts';

export const APPEAL = { shortest: 10, longest: 2000 } as const;

export interface Appeal {
  /** In seconds since 1970. */
  readonly created: number;
  /** "open", "working", "resolved", "rejected", or what a newer server knows. */
  readonly status: string;
  readonly body: string;
  readonly response?: string;
}

export interface AppealRequest {
  readonly operation: 'status' | 'submit';
  readonly kind: 'account' | 'guest';
  /** The account's address, or its user name. */
  readonly email: string;
  readonly password: string;
  readonly body: string;
  /** Names a submitted appeal: sent again with the same id, it is there once, with the newest words. */
  readonly requestId?: string;
}

export interface AppealState {
  readonly restricted: boolean;
  readonly reason?: string;
  /** When the restriction ends, in seconds since 1970; left out for one that ends when it is lifted. */
  readonly expires?: number;
  /** The newest appeals come first, as many as fit. */
  readonly items: readonly Appeal[];
}

export interface AppealActions {
  'access-appeal': { in: AppealRequest & { readonly guestKey?: string }; out: AppealState };
}

export const APPEAL_ACTIONS = { 'access-appeal': { for: 'anybody' } } satisfies Traits<AppealActions>;
