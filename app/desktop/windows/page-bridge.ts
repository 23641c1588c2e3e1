// What a page sees of the app: as much as its kind of window may ask for. The text of this function runs in every
// document before its own scripts, so it may use nothing from outside itself.
import type { PageShell } from '../../../platform/shell/shell.ts';
import type { AppState } from '../../shared/app-state.ts';
import { LAYER_REQUESTS, MAIN_REQUESTS } from '../../shared/requests.ts';
import { LAYER_FRAME, LAYER_PAGE } from '../../shared/updates/bundle-rules.ts';
import { joinParts, type StateParts } from './join-parts.ts';

function installPageBridge(
  main: readonly string[],
  others: Readonly<Record<string, readonly string[]>>,
  join: typeof joinParts,
): void {
  const page = globalThis as unknown as { shell?: PageShell; location: { pathname: string } };
  const shell = page.shell;
  const allowed = others[page.location.pathname] ?? main;
  if (!shell || allowed.length === 0) return;
  const requests = new Set(allowed);
  const event = (name: string) => (listener: (value: unknown) => void) => shell.on(name, listener);
  // Snapshots travel in parts, and the first one to a document is whole: they are joined from its beginning on.
  let state: AppState | undefined;
  let joined: unknown;
  shell.on('state', (parts) => {
    // Without news, the same parts come again.
    if (parts !== joined) state = join(state, parts as StateParts);
    joined = parts;
  });
  const everywhere = {
    call: (name: string, value?: unknown) =>
      requests.has(name) ? shell.invoke(name, value) : Promise.reject(new Error('Unknown action')),
    mediaURL: (id: unknown) => (/^[0-9a-f]{32}$/.test(String(id)) ? `${shell.mediaOrigin}/${id}` : ''),
    onState: (listener: (value: unknown) => void) => shell.on('state', () => listener(state)),
    onLayerTarget: event('layer-target'),
    onUploadProgress: event('upload-progress'),
    onSaveDrafts: event('save-drafts'),
  };
  const inMainWindow = {
    onSound: event('sound'),
    onSiteBrowserState: event('site-view-state'),
    onOpenAccount: event('open-account'),
    onOperatorFocus: event('operator-focus'),
    onOpenRepair: event('open-repair'),
    onOpenUpdates: event('open-updates'),
  };
  const bridge = Object.freeze(allowed === main ? { ...everywhere, ...inMainWindow } : everywhere);
  // Interface bundles built for the earlier name look for it there.
  for (const name of ['Tivora', 'brennquist']) Object.defineProperty(page, name, { value: bridge });
}

/** The embedded Second Layer asks its host for everything, and makes itself a bridge to it. */
const OTHERS = {
  [`/${LAYER_PAGE}`]: LAYER_REQUESTS.filter((name) => name !== 'confirm-first-post'),
  [`/${LAYER_FRAME}`]: [],
};

export const pageBridge = `(${installPageBridge})(${JSON.stringify(MAIN_REQUESTS)}, ${JSON.stringify(OTHERS)}, ${joinParts});`;
