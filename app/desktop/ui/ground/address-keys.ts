// The keys that lead to the address bar, in every window: whoever finds no way there types an address into a chat.
import { isInWebsite } from '../../../page/kit/cursor.ts';
import { request } from './bridge.ts';
import { appState } from './state.ts';

/** F6, and those of every browser. A website keeps all but F6, as editors in it need them; so does somebody's own browser. */
function leadsThere({ key, altKey, ctrlKey, metaKey, shiftKey, target }: KeyboardEvent): boolean {
  if (key === 'F6') return true;
  if (shiftKey || isInWebsite(target as Element) || appState()?.capabilities.platform === 'web') return false;
  return (ctrlKey || metaKey) !== altKey && (altKey ? 'd' : 'lkt').includes(key.toLowerCase());
}

/** Only the main window has an address bar; all others lead there. */
const goToMainWindow = () => void request('write-address').catch(() => {});

export function onAddressKey(go: () => void = goToMainWindow): void {
  document.addEventListener('keydown', (event) => {
    if (!leadsThere(event)) return;
    event.preventDefault();
    go();
  });
}
