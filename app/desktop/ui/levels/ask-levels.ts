// Asks the product server about levels, for the member who is signed in at this moment.
import type { LevelActions } from '../../../shared/levels/level-actions.ts';
import type { PagesActions } from '../../../shared/pages/pages-actions.ts';
import { UserError } from '../../../shared/user-error.ts';
import { t } from '../i18n/runtime.ts';
import { askLayers } from '../layers/ask-layers.ts';
import { appState } from '../state.ts';

type Actions = LevelActions & Pick<PagesActions, 'favorites'>;

export async function askLevels<Name extends keyof Actions>(
  action: Name,
  fields: Actions[Name]['in'],
): Promise<Actions[Name]['out']> {
  const account = appState()?.account?.id;
  if (!account) throw UserError.of(t('Bitte zuerst anmelden.'));
  const out = (await askLayers(action, fields as never)) as Actions[Name]['out'];
  if (appState()?.account?.id !== account) throw UserError.of(t('Das Konto wurde gewechselt.'));
  return out;
}
