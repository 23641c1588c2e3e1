// What a page of the console gets, and what it gives back. `areas.ts` tells how an area is made.
//   export const open: Open = (page) =>
//     view({
//       load: () => page.ask('admin-users', filter),
//       draw: ({ items, more }) => html`${panel({ title: 'Nutzerkonten' }, usersTable(page, items))}${pager(…)}`,
//     });
import type { AdminCall } from '../../../shared/console/admin-calls.ts';
import type { ConsolePage } from '../../../shared/console/pages.ts';
import type { Role } from '../../../shared/console/roles.ts';
import type { ServerActions } from '../../../shared/server-actions.ts';

/** What the host does beside asking the server. */
export type HostCall = Exclude<AdminCall, 'request'>;

/** The reader's rights and the way to the server. What is refused fails as a `UserError` with its status. */
export interface Page {
  readonly key: ConsolePage;
  /** Ends when another page is shown. Dialogues that belong to the page take it along. */
  readonly signal: AbortSignal;
  /** The reader's role, which may change while the page stands. */
  readonly role: Role;
  ask<Name extends keyof ServerActions>(
    action: Name,
    fields: ServerActions[Name]['in'],
  ): Promise<ServerActions[Name]['out']>;
  call(name: HostCall, value?: unknown): Promise<Readonly<Record<string, unknown>>>;
  /** Whether the server allows something to the reader. Anyone who may not do something finds no button for it. */
  may(right: string): boolean;
  /** Whether the reader may do something that the area itself can hold back: see `activation`. */
  maySensitive(right: string): boolean;
  /** Waits until the second factor was given, after a refusal that wants it. */
  whenOpen(): Promise<void>;
  /** Whether nothing can be asked, since what is shown was kept earlier. */
  readonly offline: boolean;
  /** Whether the reader may open a page: nothing leads to one that they can't. */
  mayOpen(page: ConsolePage): boolean;
  go(page: ConsolePage): void;
  /** Loads anew after a change, or for another filter, whatever is being typed. Tells whether something came. */
  refresh(): Promise<boolean>;
  /** Draws the last answer again, for what the view itself remembers. */
  redraw(): void;
  /** Asks for the reader's rights again after somebody's were changed here: they may be the reader's own. */
  rightsChanged(): Promise<void>;
  /** Says in the status line why something failed, with the way back. The blocks do it by themselves. */
  failed(error: unknown): void;
  /**
   * Called before something is done. What it returns is called once that has worked, and takes back an earlier
   * failure's message.
   */
  trying(): () => void;
}

export interface View<Reply> {
  /** Asks for what the page shows; without it, nothing is ever asked. */
  load?(): Promise<Reply>;
  /** Drawn until the first answer comes, by areas that have something to offer without it. */
  readonly first?: Reply;
  /**
   * Draws all of the page each time: what didn't change stays the very same. Rows have keys, fields follow the server.
   */
  draw(reply: Reply): unknown;
  /** Milliseconds until it loads again by itself, after so many failures in a row. `Infinity`: never. */
  wait?(failures: number): number;
  /** Hears news while somebody types or reads a dialogue. Without it, nothing is asked for then. */
  meanwhile?(reply: Reply): void;
  /** Shows in the view itself that nothing newer came. Without it, the shell says so above the page. */
  failed?(error: unknown): void;
  /**
   * Whether all is well although something asks for attention: it only says what could be set up, so the navigation
   * shows none of it.
   */
  isFine?(reply: Reply): boolean;
  /** Further functions for programs that draw the page in a place of their own. */
  readonly controls?: object;
  /** Whether what does harm in the wrong hands may be offered now, and why not. */
  activation?(): Activation;
}

export interface Activation {
  readonly ready: boolean;
  readonly reason: string;
}

/** Called each time somebody comes to the page. */
export type Open = (page: Page) => View<unknown>;

/** Takes a view whose `draw` knows what its `load` brings. */
export const view = <Reply>(given: View<Reply>): View<unknown> => given;
