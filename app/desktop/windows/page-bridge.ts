// What a page sees of the app. The text of this function runs in every document before its own scripts,
// so it may use nothing from outside itself.
import type { PageShell } from '../../../platform/shell/shell.ts';
import { MAIN_REQUESTS } from '../../shared/requests.ts';

function installPageBridge(allowed: readonly string[]): void {
  const page = globalThis as unknown as { shell?: PageShell };
  const shell = page.shell;
  if (!shell) return;
  const requests = new Set(allowed);
  const event = (name: string) => (listener: (value: unknown) => void) => shell.on(name, listener);
  const bridge = Object.freeze({
    call: (name: string, value?: unknown) =>
      requests.has(name) ? shell.invoke(name, value) : Promise.reject(new Error('Unknown action')),
    mediaURL: (id: unknown) => (/^[0-9a-f]{32}$/.test(String(id)) ? `${shell.mediaOrigin}/${id}` : ''),
    onState: event('state'),
    onSound: event('sound'),
    onLayerTarget: event('layer-target'),
    onUploadProgress: event('upload-progress'),
    onSiteBrowserState: event('site-view-state'),
    onOpenAccount: event('open-account'),
    onSaveDrafts: event('save-drafts'),
    onOperatorFocus: event('operator-focus'),
    onOpenRepair: event('open-repair'),
    onOpenUpdates: event('open-updates'),
  });
  // Interface bundles built for the earlier name look for it there.
  for (const name of ['Tivora', 'brennquist']) Object.defineProperty(page, name, { value: bridge });
}

export const pageBridge = `(${installPageBridge})(${JSON.stringify(MAIN_REQUESTS)});`;
