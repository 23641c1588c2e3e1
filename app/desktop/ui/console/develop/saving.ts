// Asking for the worker: what is refused without a word gets ours.
import type { DevelopActions } from '../../../../shared/console/develop-actions.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { type Edit, openEdit } from '../blocks/dialogs.ts';
import type { Page } from '../page.ts';

export async function orSay<Answer>(words: string, answer: Promise<Answer>): Promise<Answer> {
  try {
    return await answer;
  } catch (error) {
    if (error instanceof UserError) throw error;
    const { message, status } = (error ?? {}) as { readonly message?: string; readonly status?: number };
    throw UserError.of(message || words, status === undefined ? {} : { status });
  }
}

/** The page then shows what has come of it. */
export async function save<Name extends keyof DevelopActions>(
  page: Page,
  action: Name,
  fields: DevelopActions[Name]['in'],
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
