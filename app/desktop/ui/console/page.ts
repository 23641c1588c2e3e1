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
  /** It may change while the page stands. */
  readonly role: Role;
  ask<Name extends keyof ServerActions>(
    action: Name,
    fields: ServerActions[Name]['in'],
  ): Promise<ServerActions[Name]['out']>;
  call(name: HostCall, value?: unknown): Promise<Readonly<Record<string, unknown>>>;
  /** Only what the server says so. Anyone who may not do something finds no button for it. */
  may(right: string): boolean;
  /** The same, for what the area itself may hold back: see `activation`. */
  maySensitive(right: string): boolean;
  /** After a refusal that wants the second factor: once it was shown. */
  whenOpen(): Promise<void>;
  /** Nothing can be asked: what is shown was kept earlier. */
  readonly offline: boolean;
  /** Nothing leads to a page that its reader can't open. */
  mayOpen(page: ConsolePage): boolean;
  go(page: ConsolePage): void;
  /** After a change, or for another filter: loads anew, whatever is being typed. Tells whether something came. */
  refresh(): Promise<boolean>;
  /** Draws the last answer again, for what the view itself remembers. */
  redraw(): void;
  /** Somebody's rights were changed here: they may be the reader's own. */
  rightsChanged(): Promise<void>;
  /** Says in the status line why something failed, with the way back. The blocks do it by themselves. */
  failed(error: unknown): void;
  /** Called before something is done. What it gives is called once that has worked: what failed before is over then. */
  trying(): () => void;
}

export interface View<Reply> {
  /** Without it there is nothing to ask for, and nothing is asked again. */
  load?(): Promise<Reply>;
  /** Drawn until the first answer comes, by areas that have something to offer without it. */
  readonly first?: Reply;
  /** All of it, each time: what didn't change stays the very same. Rows have keys, fields follow the server. */
  draw(reply: Reply): unknown;
  /** Milliseconds until it loads again by itself, after so many failures in a row. `Infinity`: never. */
  wait?(failures: number): number;
  /** News while somebody types or reads a dialogue: only with this are they asked for, and not drawn. */
  meanwhile?(reply: Reply): void;
  /** Nothing newer came, and the view says so itself. Otherwise that stands above it. */
  failed?(error: unknown): void;
  /** What asks for attention on it only says what could be set up: its entry in the navigation shows none of that. */
  isFine?(reply: Reply): boolean;
  /** What else programs can do with it that draw it in a place of their own. */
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

/** So that `draw` knows what `load` brings. */
export const view = <Reply>(given: View<Reply>): View<unknown> => given;
