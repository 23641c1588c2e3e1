// Places that other parts of the console fill.
import { html, nothing, type TemplateResult } from 'lit-html';
import type { ConsolePage } from '../../../../shared/console/pages.ts';

/** Above each view: the live cockpit. */
export const aboveView = (_page: ConsolePage, _reply: unknown): unknown => nothing;

/** Above the last values, while nothing current comes. */
export const pollFailure = (_error: unknown): unknown => nothing;

export interface Unlocking {
  /** There is no second factor yet: it has to be set up first. */
  readonly setup: boolean;
  /** Asks again who the reader is. */
  again(): unknown;
}

/** What the door asks for. */
export const secondFactor = ({ again }: Unlocking): TemplateResult =>
  html`<button type="button" class="btn main big" @click=${again}>Hier erneut authentifizieren</button>`;
