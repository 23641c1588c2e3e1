// Opens a feature that loads when somebody first asks for it:
//   @click=${openFeature('assistant')}
import { toast } from '../../shared/page/kit/toast.ts';
import { loadFeature } from './features.ts';
import { t, tAny } from './i18n/runtime.ts';
import { appState, ownerOf } from './state.ts';

function ownerNow(): string {
  const state = appState();
  return state ? `${ownerOf(state)}|${state.config.serverUrl}` : '';
}

export const openFeature =
  (name: string, given: () => readonly unknown[] = () => []) =>
  async ({ currentTarget }: Event): Promise<void> => {
    const button = currentTarget as HTMLButtonElement;
    if (button.ariaBusy === 'true') return;
    button.ariaBusy = 'true';
    const owner = ownerNow();
    try {
      const feature = await loadFeature(name).finally(() => {
        button.ariaBusy = null;
      });
      // Somebody else is here by now, or nobody.
      if (button.isConnected && ownerNow() === owner) await feature.open(...given());
    } catch (error) {
      toast(tAny((error as Error).message || t('Bitte erneut versuchen.')), { tone: 'bad' });
    }
  };
