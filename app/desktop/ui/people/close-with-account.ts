import type { OpenDialog } from '../../../shared/page/kit/dialog.ts';
import { appState, onState } from '../state.ts';

/** For dialogs that speak of one reader: they close when another one comes. Time in them counts as time with profiles. */
export function closeWithAccount({ element, signal, close }: OpenDialog): void {
  element.dataset.people = '';
  const account = appState()?.account?.id;
  onState((state) => state.account?.id !== account && close(), signal);
}
