// Where Second Layers stand: as tabs of the main window, or in windows of their own. And the ways between them.
import type { WindowKey } from '../../shared/app-state.ts';
import { LAYER_PAGE } from '../../shared/updates/bundle-rules.ts';
import type { App } from '../startup/app.ts';
import { LANGUAGE_PREFERENCE, resolveLanguage } from '../ui/i18n/language.ts';
import type { HandlersOf } from '../windows/handlers.ts';
import { createLayerRelay } from '../windows/layer-relay.ts';
import { createEmbeddedLayers, type EmbeddedLayers } from './embedded-layers.ts';
import { createFirstPosts, type FirstPosts } from './first-post.ts';
import { createCommunityWindow, type LayerWindows } from './layer-windows.ts';
import { type ChatBeside, createSwitchSurface } from './switch-surface.ts';

/** What a window shows of its Second Layer. */
export interface LayerViews {
  closeView(key: WindowKey): void;
  /** It has come to the front. */
  markRead(key: WindowKey): void;
  chatBeside(key: WindowKey): ChatBeside | undefined;
}

export interface LayerPlaces {
  readonly embedded: EmbeddedLayers;
  readonly windows: LayerWindows;
  readonly firstPosts: FirstPosts;
  /** Whatever shows the layer of that window goes. */
  close(key: WindowKey): void;
  readonly requests: EmbeddedLayers['requests'] &
    FirstPosts['requests'] &
    HandlersOf<'layer-surface' | 'switch-surface'>;
}

export function openPlaces(app: App, views: LayerViews): LayerPlaces {
  const { config, push } = app;
  const save = app.save.quietly;
  const windows = openWindows(app, views);
  const shared = {
    config,
    rooms: app.chat.rooms,
    confirmPage: app.website.confirmPage,
    showMain: () => app.front.main(),
    save,
    push,
  };
  const embedded = createEmbeddedLayers({
    ...shared,
    windows,
    closeView: () => views.closeView('embedded'),
    errors: app.chat,
  });
  const { openLayer, closeLayer } = embedded;
  const firstPosts = createFirstPosts({
    ...shared,
    openLayer,
    windowTarget: windows.target,
    openAccount: (context) => app.desk.send('open-account', context),
  });
  const switching = createSwitchSurface({
    ...shared,
    openLayer,
    chatBeside: views.chatBeside,
    redockChats: () => app.workspace.windows.close('websites', true),
  });
  const relay = createLayerRelay(
    (name, value, from) => app.call(name, value, from),
    (key) => app.state(key),
    () => config.workspace.layerTarget !== null,
  );
  return {
    embedded,
    windows,
    firstPosts,
    close(key) {
      if (key !== 'embedded') return windows.close(key);
      closeLayer();
      save();
      push();
    },
    requests: { ...embedded.requests, ...firstPosts.requests, ...switching, ...relay },
  };
}

function openWindows(app: App, views: LayerViews): LayerWindows {
  const { config, push, save, systemLanguage } = app;
  const windows = createCommunityWindow({
    create: (wanted) => app.desk.shell?.open(wanted) ?? Promise.reject(new Error('The browser is gone')),
    path: () => `/${LAYER_PAGE}?lang=${resolveLanguage(config.rendererPrefs[LANGUAGE_PREFERENCE], systemLanguage)}`,
    state: (key) => app.state(key),
    bounds: () => config.workspace.windows,
    onNewBounds: save.quietly,
    onCreated: (window, key) => app.workspace.attach(window, key),
    onFocus(key) {
      views.markRead(key);
      push();
    },
    onClosed: views.closeView,
    onChange() {
      config.workspace.layerWindows = windows.targets();
      app.chat.rooms.pruneSession();
      save.quietly();
      push();
    },
  });
  return windows;
}
