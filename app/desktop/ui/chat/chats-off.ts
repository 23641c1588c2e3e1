// While the chats are off, personal ones have no place in the window: who wants one is told so.
import { toast } from '../../../page/kit/toast.ts';
import { t } from '../../../page/texts.ts';
import { appState } from '../ground/state.ts';

export function tellChatsOff(): boolean {
  if (!appState()?.chatDisabled) return false;
  toast(t('Die Chat-Funktionen sind ausgeschaltet. Aktiviere sie unter Sichtbarkeit.'), { tone: 'bad' });
  return true;
}
