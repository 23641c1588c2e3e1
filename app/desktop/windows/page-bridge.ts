// What a page sees of the app: as much as its kind of window may ask for. The text of `installPageBridge` runs in every
// document before its own scripts, so it may use nothing from outside itself.
import type { PageShell } from '../../../platform/shell/shell.ts';
import type { AppState } from '../../shared/app-state.ts';
import { ADMIN_CALLS } from '../../shared/console/admin-calls.ts';
import { LAYER_REQUESTS, MAIN_REQUESTS } from '../../shared/requests.ts';
import { ADMIN_PAGE, LAYER_PAGE } from '../../shared/updates/bundle-rules.ts';
import { joinParts, type StateParts } from './join-parts.ts';

interface Page {
  readonly shell?: PageShell;
  readonly location: { readonly pathname: string };
  readonly top: unknown;
  readonly self: unknown;
  dispatchEvent(event: Event): boolean;
  addEventListener(type: 'pagehide', listener: () => void): void;
}

function installPageBridge(
  main: readonly string[],
  callsByPath: Readonly<Record<string, readonly string[]>>,
  join: typeof joinParts,
  admin: { readonly path: string; readonly calls: readonly string[] },
): void {
  const page = globalThis as unknown as Page;
  const shell = page.shell;
  // The embedded Second Layer asks through its host, and makes itself a bridge to it. Before it has loaded, its frame is
  // an empty page without a name of its own, and what that has may stay for the next.
  if (!shell || page.top !== page.self) return;
  if (page.location.pathname === admin.path) {
    const call = (name: string, value?: unknown) =>
      admin.calls.includes(name)
        ? shell.invoke('administration', { name, value })
        : Promise.reject(new Error('Unknown administration action'));
    Object.defineProperty(page, 'TivoraAdmin', { value: Object.freeze({ call }) });
    const askPage = () => {
      const detail: { written?: unknown; writer?: unknown } = {};
      page.dispatchEvent(new CustomEvent('tivora-admin-words', { detail }));
      return detail;
    };
    shell.on('save-words', () => void shell.invoke('administration', { name: 'words', value: askPage().written }));
    // The page goes because the user has closed the window, or because the app ends.
    page.addEventListener('pagehide', () => void shell.invoke('administration', { name: 'left', value: askPage() }));
    // The window isn't needed any more, unless the page objects.
    shell.on('may-close', () => {
      const wish = new Event('tivora-admin-may-close', { cancelable: true });
      void shell.invoke('administration', { name: page.dispatchEvent(wish) ? 'close' : 'stay' });
    });
    return;
  }
  const allowedCalls = callsByPath[page.location.pathname] ?? main;
  const requests = new Set(allowedCalls);
  const event = (name: string) => (listener: (value: unknown) => void) => shell.on(name, listener);
  // Snapshots travel in parts, and only the first one to a document is whole: all have to be joined from the beginning.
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
    onHoldInput: event('hold-input'),
  };
  const inMainWindow = {
    onSound: event('sound'),
    onSiteBrowserState: event('site-view-state'),
    onOpenAccount: event('open-account'),
    onShowPane: event('show-pane'),
    onRestCursor: event('rest-cursor'),
    onAskedElsewhere: event('asked-elsewhere'),
    onWriteAddress: event('write-address'),
    onOperatorFocus: event('operator-focus'),
    onOpenRepair: event('open-repair'),
    onOpenUpdates: event('open-updates'),
  };
  const bridge = Object.freeze(allowedCalls === main ? { ...everywhere, ...inMainWindow } : everywhere);
  // Interface bundles that were built for the product's earlier name look for the bridge there.
  for (const name of ['Tivora', 'brennquist']) Object.defineProperty(page, name, { value: bridge });
}

const OTHERS = {
  [`/${LAYER_PAGE}`]: LAYER_REQUESTS.filter((name) => name !== 'confirm-first-post'),
};

const ADMIN = { path: `/${ADMIN_PAGE}`, calls: ADMIN_CALLS };

export const pageBridge = `(${installPageBridge})(${JSON.stringify(MAIN_REQUESTS)}, ${JSON.stringify(OTHERS)}, ${joinParts}, ${JSON.stringify(ADMIN)});`;
