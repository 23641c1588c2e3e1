// Renews the script in open pages of the web app: after an update an old one can't serve the new worker, and pages that
// were open before the installation have none.
import type { BrowserApi, BrowserTab } from '../browser-api.ts';
import type { Protocol } from '../protocol.ts';
import type { Switches } from '../switches.ts';

export function createRepair(api: BrowserApi, protocol: Protocol, switches: Switches) {
  let currentRun: { readonly revision: number; readonly done: Promise<void> } | undefined;

  async function refresh({ id }: BrowserTab): Promise<void> {
    if (id === undefined) return;
    const push = { type: 'bridge-refresh', ...protocol.metadata() };
    const version = await api.tabs.sendMessage(id, push, { frameId: 0 }).catch(() => undefined);
    if (version === api.runtime.getManifest().version || !switches.now().web) return;
    await api.scripting.executeScript({
      target: { tabId: id, frameIds: [0] },
      files: ['protocol.js', 'web-bridge.js'],
    });
  }

  async function refreshPages(): Promise<void> {
    await switches.ready();
    if (!switches.now().web) return;
    const tabs = await api.tabs.query({});
    const pages = tabs.filter(({ incognito, url = '' }) => !incognito && protocol.officialURL(url));
    await Promise.allSettled(pages.map(refresh));
  }

  /** Renews the pages once for each state of the switches, one time after another. */
  return function repair(): Promise<void> {
    const revision = switches.revision();
    if (currentRun?.revision === revision) return currentRun.done;
    const before = currentRun?.done;
    const done = Promise.resolve(before)
      .then(refreshPages)
      .catch(() => undefined)
      .finally(() => {
        if (currentRun?.done === done) currentRun = undefined;
      });
    currentRun = { revision, done };
    return done;
  };
}
