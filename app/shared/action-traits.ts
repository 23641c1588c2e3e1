// What a table of actions says of each: who may ask, and how. `server-actions.ts` joins the tables.

/** Who may ask: anybody, only who is signed in, or of them only who has a role, from moderators on. */
export type Audience = 'anybody' | 'member' | 'moderator';

/** The action's own fields, and what the reply has beside `ok`. */
export interface Exchange {
  readonly in: object;
  readonly out: object;
}

export interface Trait {
  readonly for: Audience;
  /** Others see who did it: refused while a member reads anonymously. */
  readonly openly?: true;
  /** Asked twice it does no harm: the app asks again while the server is busy. */
  readonly again?: true;
  /** The app asks for it itself: its windows can't. Or a page of ours in somebody's own browser, and nobody else. */
  readonly by?: 'app' | 'page';
  /** As many characters may its request have, where the usual length doesn't do. */
  readonly length?: number;
}

export type Traits<Actions> = { readonly [Name in keyof Actions]: Trait };
