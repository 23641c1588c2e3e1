// What a table of actions says of each: who may ask, and how. `server-actions.ts` joins the tables.
import type { Right } from './console/rights.ts';

/** The action's own fields, and what the reply has beside `ok`. */
export interface Exchange {
  readonly in: object;
  readonly out: object;
}

interface Common {
  /** Others see who did it, so it is refused while a member reads anonymously. */
  readonly openly?: true;
  /** It adds words that stay on the server's disk: of these, everybody has a share in a day. */
  readonly writes?: true;
  /**
   * The action only reads. Asked twice it does no harm, so the app asks again while the server is busy. What it notes
   * nevertheless waits as `writable.ts` of the server has it.
   */
  readonly again?: true;
  /** `app`: only the main process may ask for it, and no window. `page`: only our pages in people's own browsers. */
  readonly by?: 'app' | 'page';
  /** How many characters its request may have, where that is more than usual. */
  readonly length?: number;
}

/** An action for anybody, for everyone who is signed in, or only for those with a role, from moderators on. */
interface PublicTrait extends Common {
  readonly for: 'anybody' | 'member' | 'moderator';
}

/**
 * An action for accounts with the right that the row itself describes. What isn't marked `again` is written into the
 * log.
 */
interface OperatorTrait extends Common, Right {
  readonly for: 'operator';
  /** Answered also while the second factor is due: always, or by what is sent and whether there is one yet. */
  readonly locked?: true | ((fields: Readonly<Record<string, unknown>>, isSetUp: boolean) => boolean);
}

export type Trait = PublicTrait | OperatorTrait;
export type Audience = Trait['for'];

export type Traits<Actions> = { readonly [Name in keyof Actions]: Trait };
