import type { OpenDialog } from '../../../shared/page/kit/dialog.ts';
import { appState, onState } from '../state.ts';
import { readerKey } from './content-target.ts';

/** What one reader has begun is none of the next one's. */
export function closeForOthers({ signal, close }: OpenDialog): void {
  const reader = readerKey(appState());
  onState((state) => readerKey(state) !== reader && close(), signal);
}
