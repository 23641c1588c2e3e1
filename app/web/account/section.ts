// What the account page is made of. Each section is a module in `sections/`, and has its line in `sections.ts`.
// It is opened once for whoever is signed in, and draws itself whenever the page does:
//   export const openMembership: OpenSection = ({ ask, user, redraw }) => ({
//     heading: t('Mitgliedschaft'),
//     items: () => item({ heading: …, text: …, act: html`<button type="button" class="btn line" …>` }),
//   });
import { html, nothing, type TemplateResult } from 'lit-html';
import type { AskManage } from '../../page/account/asking.ts';
import type { AccountRecord } from '../../shared/account/account-record.ts';
import type { Ask } from './ask.ts';

export interface AccountPage {
  /** The account as the server told it last. */
  readonly user: AccountRecord;
  readonly ask: Ask;
  /** Asks as `ask` does, for the forms that the app has too. */
  readonly manage: AskManage;
  redraw(): void;
  /** The account has changed: the server tells it anew. Anyone who is no longer signed in sees the way back in. */
  refresh(): Promise<void>;
}

export interface Section {
  readonly heading: string;
  /** The name by which addresses lead here. */
  readonly id?: string;
  items(): unknown;
}

export type OpenSection = (page: AccountPage) => Section;

export interface Item {
  readonly id?: string;
  readonly heading: unknown;
  readonly text: unknown;
  /** The button at its right. */
  readonly act?: unknown;
  /** Stands below text and button, in the whole width. */
  readonly more?: unknown;
}

export const item = ({ id, heading, text, act = nothing, more = nothing }: Item): TemplateResult =>
  html`<section class="item" id=${id ?? nothing}>
    <div class="grow"><h3>${heading}</h3><p>${text}</p></div>${act}${more}
  </section>`;
