// The board as this reader arranged it, from the opening of a Second Layer until the next one.
import type { AppState } from '../../../shared/app-state.ts';
import { deviceLayouts, isModule, layoutOf, withDeviceLayout } from '../../../shared/layers/board-layouts.ts';
import type { OpenedLayer } from '../../../shared/layers/layer-actions.ts';
import type { LayerLayout } from '../../../shared/layers/layer-contents.ts';
import { request } from '../bridge.ts';
import { t } from '../i18n/runtime.ts';
import { appState } from '../state.ts';
import { askLayers } from './ask-layers.ts';

const PREFERENCE = 'layer-layouts';

export interface Arrangement {
  readonly layout: LayerLayout;
  /** Nothing restores the default. What fails leaves the board as it was. */
  save(next: LayerLayout | null): Promise<void>;
}

/** A button that moves with its module keeps the focus: one may go on pressing. */
export async function pressed({ currentTarget }: Event, work: Promise<unknown>): Promise<void> {
  const button = currentTarget as HTMLElement;
  await work;
  if (button.isConnected && document.hasFocus()) button.focus({ preventScroll: true });
}

/** Nobody's account would have it, or may. */
export const staysHere = (state: AppState | undefined): boolean => !state?.account || state.anonymous;

export function createArrangement(
  { layer, layout: stored }: OpenedLayer,
  section: string | undefined,
  saved: () => void,
): Arrangement {
  const state = appState();
  const own = staysHere(state) ? deviceLayouts(state?.rendererPrefs?.[PREFERENCE]).get(layer.id) : undefined;
  let layout = layoutOf(own ?? stored);
  // Somebody came for this one.
  if (isModule(section)) layout = { ...layout, focus: section };

  return {
    get layout() {
      return layout;
    },
    async save(next) {
      const now = appState();
      if (now && staysHere(now)) {
        const value = withDeviceLayout(now.rendererPrefs?.[PREFERENCE], layer.id, next);
        const { ok } = await request('set-preference', { profile: now.profileKey, key: PREFERENCE, value });
        if (!ok) throw new Error(t('Bitte erneut versuchen.'));
      } else await askLayers('layout', { layer: layer.id, layout: next });
      layout = layoutOf(next);
      saved();
    },
  };
}
