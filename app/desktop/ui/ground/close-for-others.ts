import type { OpenDialog } from '../../../page/kit/dialog.ts';
import { appState, onState, readerOf } from './state.ts';

/** For what one reader has begun, such as a report: it closes also when they go on anonymously, or at another server. */
export function closeForOthers({ signal, dismiss }: OpenDialog): void {
  const now = appState();
  const reader = now && readerOf(now);
  onState((state) => readerOf(state) !== reader && dismiss(), signal);
}
