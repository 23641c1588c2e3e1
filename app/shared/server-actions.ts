// What can be asked of the product server: a table for each subject, read by the app and by the server.
// A subject joins like this:
//
//   app/shared/people/people-actions.ts      its part of `LayerActions` and `LAYER_ACTIONS`
//     export interface PeopleActions { follow: { in: { id: string }; out: { followers: number } } }
//     export const PEOPLE_ACTIONS = { follow: { for: 'member' } } satisfies Traits<PeopleActions>;
//
//   product-server/people/people-answers.ts  joined in `layers/actions.ts`: one that is missing doesn't compile
//     export const peopleAnswers = (ground: Ground): Answers<PeopleActions, typeof PEOPLE_ACTIONS> => ({
//       follow: { takes: object({ id }), run: ({ id }, { member }) => ({ followers: follow(member.id, id) }) },
//     });
//
// Its tables grow in steps (`growTables`), and what is an account's goes with it (`accounts.whenRemoved`).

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
