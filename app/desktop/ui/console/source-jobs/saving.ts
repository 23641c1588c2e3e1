// What all dialogues of the development worker need.
import type { SourceJobsActions } from '../../../../shared/console/source-jobs-actions.ts';
import { orSay } from '../blocks/attempt.ts';
import { type Edit, openEdit } from '../blocks/dialogs.ts';
import type { Page } from '../page.ts';

/** Sends a change, and loads the page, which then shows what has come of it. */
export async function save<Name extends keyof SourceJobsActions>(
  page: Page,
  action: Name,
  fields: SourceJobsActions[Name]['in'],
  otherwise: string,
): Promise<void> {
  await orSay(otherwise, page.ask(action, fields as never));
  await page.refresh();
}

/** Makes the handler of a dialogue's second button: it sends the form, and closes the dialogue as the main one does. */
export const sendAndClose = (edit: Edit, work: (data: FormData) => Promise<void>) => async (): Promise<void> => {
  const form = edit.element.querySelector('form');
  if (!form) return;
  let isDone = false;
  await edit.run(async () => {
    await work(new FormData(form));
    isDone = true;
  });
  if (isDone) edit.close();
};

/** Opens a dialogue whose way out only closes it: nothing can be taken back there. */
export const openPlain = (page: Page, content: Parameters<typeof openEdit>[1]): Edit =>
  openEdit(page, { leave: 'Schließen', ...content });
