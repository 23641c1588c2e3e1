// Lets the web app see the user's other browsers: each extension that has it open gets the list of those that allow it.
import type { HubBrowser } from '../../shared/browsers/extension-messages.ts';
import { type BridgeClock, type BridgeConnection, messageText } from './bridge-connection.ts';

const MERGE = 80;
const REFRESH = 1000;

export interface BrowserHub {
  /** Something changed: subscribers hear of it, together with whatever else changes right now. */
  changed(): void;
  subscribe(connection: BridgeConnection, enabled: boolean, refresh: boolean): void;
  stop(): void;
}

export function createBrowserHub(connections: ReadonlySet<BridgeConnection>, clock: BridgeClock): BrowserHub {
  let cancel: (() => void) | undefined;

  function list(): string {
    const browsers = [...connections].flatMap((connection): HubBrowser[] => {
      const { ready, snapshot, clientId } = connection;
      if (!ready || !snapshot?.webAllowed) return [];
      const { name, version, platform, updateControl, followEnabled } = snapshot;
      return [
        {
          clientId,
          name,
          version,
          platform,
          updateControl,
          followEnabled,
          ...('focus' in snapshot ? { focus: snapshot.focus } : {}),
          tabs: snapshot.tabs.filter((tab) => tab.visible || tab.privacyRestricted),
        },
      ];
    });
    return messageText({ type: 'browser-hub', browsers });
  }

  function publish(): void {
    cancel = undefined;
    const subscribers = [...connections].filter(({ ready, webHub }) => ready && webHub);
    if (subscribers.length === 0) return;
    const text = list();
    for (const subscriber of subscribers) subscriber.sendText(text);
  }

  return {
    changed() {
      cancel ??= clock.after(MERGE, publish);
    },
    subscribe(connection, enabled, refresh) {
      const first = enabled && !connection.webHub;
      connection.webHub = enabled;
      if (!enabled) return;
      connection.sendText(list());
      if (!first && !refresh) return;
      const now = clock.steady();
      for (const other of connections) {
        if (other === connection || !other.ready || now - other.lastHubRefresh < REFRESH) continue;
        other.lastHubRefresh = now;
        other.send({ type: 'browser-hub-refresh' });
      }
    },
    stop: () => cancel?.(),
  };
}
