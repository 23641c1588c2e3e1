// What both editors of rights have in common: what they offer, when they may send, and what follows.
import type { AccessModel } from '../../../../shared/console/access-actions.ts';
import { UserError } from '../../../../shared/user-error.ts';
import type { Edit, EditContent } from '../blocks/dialogs.ts';
import { withOwnChoices } from '../blocks/own-choices.ts';
import type { Page } from '../page.ts';
import { type FunctionCaption, functionsOf } from './captions.ts';

export const CONFLICT = 'Deine Eingaben bleiben erhalten. Lade den aktuellen Stand, bevor du erneut speicherst.';

export type Save = 'admin-access-group-save' | 'admin-access-user-save';

export interface Rights {
  readonly page: Page;
  readonly now: AccessModel | undefined;
  /** Whether the console's rights and the access model both allow to save this. */
  permits(save: Save): boolean;
  /** Whether it may be saved, and changes are possible at all right now. */
  writes(save: Save): boolean;
}

/** The functions that the reader can give to others: nobody gives away what they don't have. */
export const offeredBy = (model: AccessModel, page: Page): FunctionCaption[] =>
  functionsOf(model).filter(({ id, delegable }) => delegable && page.may(id));

/** The way out of a conflict: the editor opens anew with what holds now. */
export const reloadFor = ({ page }: Rights, open: () => Edit | undefined): NonNullable<EditContent['reload']> =>
  withOwnChoices(async () => ((await page.refresh()) ? open : undefined));

/**
 * Saves a change, then loads the reader's own rights before the page: the change may concern them, and the page with
 * them.
 */
export async function savedBy(rights: Rights, save: Save, send: () => Promise<unknown>): Promise<void> {
  if (!rights.writes(save)) throw UserError.of('Deine Berechtigung hat sich geändert. Bitte neu laden.');
  await send();
  const { page } = rights;
  await page.rightsChanged();
  await page.refresh();
}
