// The board as this reader arranged it, from the opening of a Second Layer until the next one.

import { wishForCursor } from '../../../page/kit/cursor.ts';
import { t } from '../../../page/texts.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { deviceLayouts, isModule, layoutOf, withDeviceLayout } from '../../../shared/layers/board-layouts.ts';
import type { OpenedLayer } from '../../../shared/layers/layer-actions.ts';
import type { LayerLayout } from '../../../shared/layers/layer-contents.ts';
import { createSerialQueue } from '../../../shared/serial-queue.ts';
import { UserError } from '../../../shared/user-error.ts';
import { askServer } from '../ground/ask-server.ts';
import { request } from '../ground/bridge.ts';
import { pressOnce } from '../ground/press-once.ts';
import { appState } from '../ground/state.ts';

const PREFERENCE = 'layer-layouts';

/** Makes the next layout from that of the moment. Null restores the default, undefined changes nothing. */
export type Change = (now: LayerLayout) => LayerLayout | null | undefined;

export interface Arrangement {
  readonly layout: LayerLayout;
  /** Shows the change at once, and stores it after those before it. One that can't be stored is taken back. */
  change(to: Change): Promise<void>;
}

/** A button that moves with its module keeps the focus: one may go on pressing. */
export async function pressed({ currentTarget }: Event, work: Promise<unknown>): Promise<void> {
  const button = currentTarget as HTMLElement;
  const wish = wishForCursor();
  const goOn = () => {
    if (button.isConnected && document.hasFocus()) wish.give(button, { preventScroll: true });
  };
  goOn();
  await work;
  goOn();
}

/** A layout as somebody chose it: unlike `layoutOf`, this keeps an order that once was the default. */
const chosen = (layout: LayerLayout | null): LayerLayout => layout ?? layoutOf(null);

/** Guests and anonymous readers keep their arrangement on this device alone. */
export const staysHere = (state: AppState | undefined): boolean => !state?.account || state.anonymous;

/** `changed` tells whether it was stored. Until then, `redraw` shows it. */
export function createArrangement(
  { layer, layout: stored }: OpenedLayer,
  section: string | undefined,
  changed: (stored: boolean) => void,
  redraw: () => void,
): Arrangement {
  const state = appState();
  const own = staysHere(state) ? deviceLayouts(state?.rendererPrefs?.[PREFERENCE]).get(layer.id) : undefined;
  let savedLayout = layoutOf(own ?? stored);
  /** The part of the board that somebody came for. It stands alone until they go back, and that isn't stored. */
  let visited = isModule(section) ? section : undefined;
  const pending = new Set<{ readonly to: Change }>();

  async function store(next: LayerLayout | null): Promise<void> {
    const now = appState();
    if (now && staysHere(now)) {
      const value = withDeviceLayout(now.rendererPrefs?.[PREFERENCE], layer.id, next);
      const { ok } = await request('set-preference', { profile: now.profileKey, key: PREFERENCE, value });
      if (!ok) throw UserError.of(t('Bitte erneut versuchen.'));
    } else await askServer('layout', { layer: layer.id, layout: next });
  }

  /** Takes over what another device has arranged since, and tells whether there was anything. */
  async function catchUp(): Promise<boolean> {
    if (staysHere(appState())) return false;
    const { layout: latest } = await askServer('open', { layer: layer.id, unseen: true });
    const saved = JSON.stringify(savedLayout);
    if ([latest, layoutOf(latest)].some((each) => JSON.stringify(each) === saved)) return false;
    savedLayout = layoutOf(latest);
    return true;
  }

  const storedLayout = () => (visited ? { ...savedLayout, focus: visited } : savedLayout);
  const layout = () =>
    [...pending].reduce((now, { to }) => {
      const next = to(now);
      return next === undefined ? now : chosen(next);
    }, storedLayout());

  async function save(change: { readonly to: Change }): Promise<void> {
    const next = change.to(storedLayout());
    // Somebody else may be here by the time that this change has its turn.
    if (next === undefined || appState()?.profileKey !== state?.profileKey) return;
    const { order, hidden, sizes, focus } = next ?? {};
    const same = order === savedLayout.order && hidden === savedLayout.hidden && sizes === savedLayout.sizes;
    const goesBack = visited !== undefined && same && !focus;
    if (!goesBack && (await catchUp())) return save(change);
    if (!goesBack) {
      const kept = next && focus && focus === visited ? { ...next, focus: savedLayout.focus ?? '' } : next;
      await store(kept);
      savedLayout = chosen(kept);
    }
    if (focus !== visited) visited = undefined;
    pending.delete(change);
    changed(!goesBack);
  }

  const inTurn = createSerialQueue();
  return {
    get layout() {
      return layout();
    },
    change(to) {
      const change = { to };
      pending.add(change);
      redraw();
      const deliver = () => pressOnce(`layout ${layer.id}`, () => save(change));
      return inTurn(() => deliver().finally(() => pending.delete(change) && redraw()));
    },
  };
}
