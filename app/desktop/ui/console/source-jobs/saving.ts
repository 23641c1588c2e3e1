// What the dialogues of the worker have in common.
import type { SourceJobsActions } from '../../../../shared/console/source-jobs-actions.ts';
import { orSay } from '../blocks/attempt.ts';
import { type Edit, openEdit } from '../blocks/dialogs.ts';
import type { Page } from '../page.ts';

/** The page then shows what has come of it. */
export async function save<Name extends keyof SourceJobsActions>(
  page: Page,
  action: Name,
  fields: SourceJobsActions[Name]['in'],
  otherwise: string,
): Promise<void> {
  await orSay(otherwise, page.ask(action, fields as never));
  await page.refresh();
}

/** For a second button of a dialogue: it sends, and closes it as the main one does. */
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

/** Nothing can be taken back here: the way out only closes. */
export const openPlain = (page: Page, content: Parameters<typeof openEdit>[1]): Edit =>
  openEdit(page, { leave: 'Schließen', ...content });
