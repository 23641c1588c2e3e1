// Opens a feature that loads when somebody first asks for it:
//   @click=${openFeature('assistant')}
import { tellFailure } from '../../../page/kit/failure.ts';
import { loadFeature } from './features.ts';
import { appState, ownerOf } from './state.ts';

function ownerNow(): string {
  const state = appState();
  return state ? `${ownerOf(state)}|${state.config.serverUrl}` : '';
}

export const openFeature =
  (name: string, parameters: () => readonly unknown[] = () => []) =>
  async ({ currentTarget }: Event): Promise<void> => {
    const button = currentTarget as HTMLButtonElement;
    if (button.ariaBusy === 'true') return;
    button.ariaBusy = 'true';
    const owner = ownerNow();
    try {
      const feature = await loadFeature(name).finally(() => {
        button.ariaBusy = null;
      });
      // The feature opens only for the person who pressed, and only while the button is still there.
      if (button.isConnected && ownerNow() === owner) await feature.open(...parameters());
    } catch (error) {
      tellFailure(error);
    }
  };
