// What may only be seen as long as the server confirms it, such as rights: a lost answer takes it away, and leaves the
// fields around it as they are.
//   const model = confirmed(page, () => page.ask('admin-access', {}))
//   view({ load: model.load, failed: model.failed,
//     draw: () => html`${filters(…)}${model.now ? table(…) : ''}<p>${model.failure}</p>` })

import type { Page } from '../page.ts';
import { failureWords } from './attempt.ts';

export interface Confirmed<Reply> {
  readonly now: Reply | undefined;
  /** Why there is no confirmed reply. */
  readonly failure: string;
  load(): Promise<Reply>;
  /** Given to the view in place of the shell's message: the view shows `failure` in its own place. */
  failed(): void;
}

export function confirmed<Reply>(page: Pick<Page, 'redraw'>, ask: () => Promise<Reply>): Confirmed<Reply> {
  let latestReply: Reply | undefined;
  let failure = '';
  return {
    get now() {
      return latestReply;
    },
    get failure() {
      return failure;
    },
    async load() {
      try {
        latestReply = await ask();
        failure = '';
        return latestReply;
      } catch (error) {
        latestReply = undefined;
        failure = failureWords(error);
        page.redraw();
        throw error;
      }
    },
    failed() {},
  };
}
