// Asks the product server about levels, for the member who is signed in at this moment.

import { t } from '../../../page/texts.ts';
import type { LevelActions } from '../../../shared/levels/level-actions.ts';
import type { PagesActions } from '../../../shared/pages/pages-actions.ts';
import { UserError } from '../../../shared/user-error.ts';
import { askPeople } from '../faces/ask-people.ts';
import { askServer } from '../ground/ask-server.ts';
import { appState } from '../ground/state.ts';

type Actions = LevelActions & Pick<PagesActions, 'favorites'>;

export async function askLevels<Name extends keyof Actions>(
  action: Name,
  fields: Actions[Name]['in'],
): Promise<Actions[Name]['out']> {
  const account = appState()?.account?.id;
  if (!account) throw UserError.of(t('Bitte zuerst anmelden.'));
  // What a member chooses shows on their profile: what was read of that is old from then on.
  const asked =
    action === 'xp-save'
      ? askPeople('xp-save', fields as Actions['xp-save']['in'])
      : askServer(action, fields as never);
  const out = (await asked) as Actions[Name]['out'];
  if (appState()?.account?.id !== account) throw UserError.of(t('Das Konto wurde gewechselt.'));
  return out;
}
