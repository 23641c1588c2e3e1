// While the chats are off, personal ones have no place in the window: anyone who wants one is told so.
import { toast } from '../../../page/kit/toast.ts';
import { t } from '../../../page/texts.ts';
import { appState } from '../ground/state.ts';

export const chatsOff = (): string =>
  appState()?.chatDisabled ? t('Die Chat-Funktionen sind ausgeschaltet. Aktiviere sie unter Sichtbarkeit.') : '';

export function tellChatsOff(): boolean {
  const why = chatsOff();
  if (why) toast(why, { tone: 'bad' });
  return why !== '';
}
