// Tells the server where this device is present. It always tells everything, so a burst of changes needs one report.
import type { WindowKey } from '../../shared/app-state.ts';
import { layerFor } from '../../shared/layers/second-layer.ts';
import { isSignedIn } from '../settings/account-session.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import type { LayerRequests } from './layer-requests.ts';
import type { ActiveViews } from './layer-views.ts';

const MOST_ACTIVITIES = 12;
const MOST_WEBSITES = 200;

export interface PresenceParts {
  readonly config: AppSettings;
  readonly views: ActiveViews;
  readonly requests: Pick<LayerRequests, 'device' | 'request' | 'websiteVisible'>;
  /** The addresses of all pages that the app has rooms for. */
  pages(): Iterable<string>;
  /** The page whose website chat is in front. */
  activePage(): string | undefined;
  isViewVisible(key: WindowKey): boolean;
  /** The user has hidden, and the server may not know it yet: then it mustn't hear where they are. */
  isHiding(): boolean;
  /** The user lets others see them on that page. */
  pageAllowed(url: string): boolean;
  push(): void;
}

export interface Presence {
  /** Fails when the server could not be told. */
  report(): Promise<void>;
  /** Reports in the background, for changes that nobody waits for. */
  refresh(): void;
  stop(): void;
}

export function createPresence(parts: PresenceParts): Presence {
  const { config, views, requests } = parts;
  let stopped = false;
  let updateWanted = false;
  let writing: Promise<void> | undefined;

  /** A Second Layer may still stand open whose page was made invisible since: nobody sees its reader there any more. */
  const visibleViews = () => [...views.all()].filter(([, { chats }]) => !chats || parts.pageAllowed(chats.page.url));

  /** Others see presence with the account's name. Beside a guest's words on a page, it would tell who they are. */
  const isSeen = () => !config.paused && config.chatIdentity !== 'guest' && !parts.isHiding();
  const isSeenInChats = () => isSeen() && !config.chatDisabled;
  const isSeenInLayers = () => isSeen() && !config.anonymous;

  function activity(): { layer: string; place: 'layer' | 'website' | 'chat' }[] {
    if (!isSeenInLayers()) return [];
    const activities = visibleViews().flatMap(([key, view]) => {
      const { open, active: layer, chatShown } = view;
      if (!open || !layer || !parts.isViewVisible(key)) return [];
      const chat = isSeenInChats() && views.chatAllowed(view);
      return [
        { layer, place: 'layer' as const },
        ...(chat ? [{ layer, place: 'website' as const }] : []),
        ...(chat && chatShown ? [{ layer, place: 'chat' as const }] : []),
      ];
    });
    const front = isSeenInChats() ? layerFor(parts.activePage())?.id : undefined;
    if (front) activities.push({ layer: front, place: 'website' }, { layer: front, place: 'chat' });
    return activities.slice(0, MOST_ACTIVITIES);
  }

  function websites(): string[] {
    const layers = new Set<string>();
    if (!isSeenInChats()) return [];
    for (const page of parts.pages()) {
      const layer = layerFor(page)?.id;
      if (layer) layers.add(layer);
      if (layers.size >= MOST_WEBSITES) break;
    }
    return [...layers];
  }

  async function write(): Promise<void> {
    if (!isSignedIn(config)) return;
    if (requests.websiteVisible() === undefined) {
      // This request changes nothing, but the reply tells what the account wants.
      await requests.request({ action: 'prefs', prefs: {} });
      parts.push();
    }
    const open = visibleViews().flatMap(([, view]) => (view.open && view.active ? [view.active] : []));
    const wasWebsiteVisible = requests.websiteVisible();
    await requests.request({
      action: 'presence',
      device: requests.device,
      activity: activity(),
      chatOnline: isSeenInChats(),
      website: websites(),
      layer: isSeenInLayers() ? open : [],
    });
    // The user has chosen this on another device: with the next push, the browsers here go by it, too.
    if (requests.websiteVisible() !== wasWebsiteVisible) parts.push();
  }

  async function writeAll(): Promise<void> {
    while (updateWanted && !stopped) {
      updateWanted = false;
      await write();
    }
  }

  function report(): Promise<void> {
    updateWanted = true;
    writing ??= writeAll().finally(() => (writing = undefined));
    return writing;
  }

  return {
    report,
    refresh: () => void report().catch(() => {}),
    stop() {
      stopped = true;
    },
  };
}
