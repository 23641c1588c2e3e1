// What can be asked of the product server: a table for each subject, read by the app and by the server.
// A subject joins like this:
//
//   app/shared/people/people-actions.ts
//     export interface PeopleActions { follow: { in: { id: string }; out: { followers: number } } }
//     export const PEOPLE_ACTIONS = { follow: { for: 'member' } } satisfies Traits<PeopleActions>;
//
//   product-server/people/actions.ts       an action that is missing here doesn't compile
//     const takes = object({ id: string() });
//     export const openPeople: OpenEndpoint = (ground) => {
//       growTables(ground.database, 'people', STEPS);
//       ground.accounts.whenRemoved(forgetAll);    what was the account's goes with it
//       const answers: Answers<PeopleActions, typeof PEOPLE_ACTIONS> = {
//         follow: { takes, run: ({ id }, { member }) => ({ followers: follow(member.id, id) }) },
//       };
//       return { path: '/people.php', limit: 65_536, answer: answerActions(PEOPLE_ACTIONS, answers, ground) };
//     };
//
// and with `openPeople` in the list of `product-server/server.ts`.

/** Who may ask: anybody, or only who is signed in. */
export type Audience = 'anybody' | 'member';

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
