// The way to pair by hand, for when the app's own host can't be asked.
import { normalizePairing } from '../../shared/browsers/pairing.ts';
import { element, type Popup } from './page.ts';

export function createPairing({ api, done, feedback, render }: Popup, isSharing: () => boolean) {
  const fold = element('pairing', HTMLDetailsElement);
  const field = element('code', HTMLInputElement);
  let busy = false;
  let lastStatus: unknown;
  let wasShown = false;

  async function save(): Promise<void> {
    if (busy) return;
    const pairingToken = normalizePairing(field.value);
    if (!pairingToken) return feedback('codeInvalid');
    busy = true;
    feedback('savingCode');
    try {
      await api.storage.local.set({ pairingToken });
      const asked = await done({ type: 'pair' });
      if (asked) field.value = '';
      feedback(!asked ? 'connectionFailed' : isSharing() ? 'codeSaved' : 'codeSavedOff');
      await render();
    } catch {
      feedback('connectionFailed');
    }
    busy = false;
  }
  element('pair', HTMLFormElement).addEventListener('submit', (event) => {
    event.preventDefault();
    void save();
  });

  // The sentence that asks for the code stands far above its field, and so leads there.
  const way = Object.assign(document.createElement('button'), { type: 'button', className: 'link' });
  way.addEventListener('click', () => {
    fold.open = true;
    field.focus();
  });

  return {
    way,
    show(stored: Readonly<Record<string, unknown>>, possible: boolean): void {
      const { status } = stored;
      fold.hidden = !possible;
      if (!wasShown) fold.open = status !== 'connected' && !stored.pairingToken;
      else if (status === 'connected' && lastStatus !== 'connected') fold.open = false;
      if (status === 'bad-token') fold.open = true;
      wasShown = true;
      lastStatus = status;
    },
  };
}
