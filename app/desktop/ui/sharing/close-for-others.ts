import type { OpenDialog } from '../../../shared/page/kit/dialog.ts';
import { appState, onState, readerOf } from '../state.ts';

/** For dialogues that one reader has begun. */
export function closeForOthers({ signal, close }: OpenDialog): void {
  const now = appState();
  const reader = now && readerOf(now);
  onState((state) => readerOf(state) !== reader && close(), signal);
}
