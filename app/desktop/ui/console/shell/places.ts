// Places that other parts of the console fill.
import { nothing } from 'lit-html';
import type { ConsolePage } from '../../../../shared/console/pages.ts';
import { cockpit } from '../cockpit/cockpit.ts';
import { type Request, requestBy } from '../factor/parts.ts';
import type { Page } from '../page.ts';
import { accessError } from './access-error.ts';

/** Areas that show the live cockpit in a place of their own. */
const WITH_COCKPIT: readonly ConsolePage[] = ['overview', 'system', 'storage', 'ai'];

/** What stands above each view: the live cockpit. */
export const aboveView = (page: Page, reply: unknown): unknown =>
  WITH_COCKPIT.includes(page.key) ? nothing : cockpit(page, reply);

export interface Unlocking {
  /** Whether there is no second factor yet: it has to be set up first. */
  readonly setup: boolean;
  /** Asks the server while the console is locked. */
  readonly ask: Page['ask'];
  /** Asks again who the reader is. */
  again(): unknown;
  failed(error: unknown): void;
}

/** The second factor's own view, for the door. */
export function secondFactor({ setup, ask, again, failed }: Unlocking): HTMLElement {
  const place = document.createElement('div');
  const request: Request = (action, fields) =>
    requestBy(ask)(action, fields).catch((error) => {
      const { login, secondFactor } = accessError(error);
      if (login) failed(error);
      // The second factor was set up in another window meanwhile, so now the door can ask for it.
      if (setup && secondFactor) again();
      throw error;
    });
  const draw = async () => {
    if (setup)
      await (await import('../factor/render.ts')).render(place, { request, autoBegin: true, onChanged: again });
    else await (await import('../factor/challenge.ts')).challenge(place, { request, onVerified: again });
  };
  draw().catch(failed);
  return place;
}
