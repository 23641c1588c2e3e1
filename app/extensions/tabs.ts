// What leaves the browser: its tabs, each cleaned, and which of them the user looks at.
import { createSerialQueue } from '../shared/serial-queue.ts';
import type { BrowserApi, BrowserTab } from './browser-api.ts';
import type { Build } from './builds.ts';
import { cleanTab, createCleaner, isShown } from './clean-tabs.ts';
import type { Environment } from './environment.ts';
import type { HiddenTabs } from './hidden-tabs.ts';
import type { Identity } from './identity.ts';
import { type Link, liveSocket } from './link.ts';
import type { Plugin } from './plugin.ts';
import { createPrivateTitles } from './private-titles.ts';
import type { Protocol } from './protocol.ts';
import { classifyURL } from './site-keys.ts';
import type { WriteStatus } from './status.ts';

const MOST_TABS = 500;
const REMEMBERED_REMOVALS = 1000;
const GATHERING = 150;
/** A title that never rests must not use up what the app lets a browser say: five messages a second. */
const BETWEEN_SNAPSHOTS = 250;

export interface TabParts {
  readonly api: BrowserApi;
  readonly build: Build;
  readonly link: Link;
  readonly hidden: HiddenTabs;
  readonly identity: Identity;
  readonly protocol: Protocol;
  readonly status: WriteStatus;
  plugin(): Plugin;
}

export function createTabs(parts: TabParts, environment: Environment) {
  const { api, build, link, hidden, identity, protocol, status, plugin } = parts;
  const titles = createPrivateTitles(api, link);
  const clean = createCleaner({ hidden, titles, appeared: (id) => void clearBadge(id) });
  const removedTabs = new Set<number>();
  /** The tabs that the browser told of while the list of all is on its way: that may be older. */
  const told = new Map<number | undefined, BrowserTab>();
  /** Raised by whatever makes a snapshot stale that is still being taken. */
  let sequence = 0;
  let takenAt = Number.NEGATIVE_INFINITY;
  let stopPending: (() => void) | undefined;
  const inTurn = createSerialQueue();
  /** The connection that had the last report. */
  let reportedTo: WebSocket | undefined;
  let focusKey = '';
  let focus = { revision: 0, at: 0 };

  const isAvailable = (id: unknown): id is number => Number.isSafeInteger(id) && !removedTabs.has(Number(id));

  function markRemoved(id: number): void {
    removedTabs.add(id);
    const [oldest] = removedTabs;
    if (removedTabs.size > REMEMBERED_REMOVALS && oldest !== undefined) removedTabs.delete(oldest);
    sequence++;
  }

  function look(tab: BrowserTab | undefined): void {
    const key = tab ? `${tab.windowId} ${tab.id} ${tab.url}` : '';
    if (key === focusKey) return;
    focusKey = key;
    if (tab) focus = { revision: focus.revision + 1, at: environment.now() };
  }

  async function clearBadge(tabId: number): Promise<void> {
    try {
      await api.action.setBadgeText({ tabId, text: '' });
    } catch {
      // The tab is gone.
    }
  }

  const isPopupOpen = () =>
    api.runtime.getContexts?.({ contextTypes: ['POPUP'] }).then(
      (popups) => popups.length > 0,
      () => false,
    );

  /** Whether the app, or a page of the web app, wants to hear of the tabs. */
  const isWanted = () => link.enabled && (liveSocket(link) !== undefined || plugin().snapshotReady());

  async function snapshot(): Promise<void> {
    const snapshotNumber = ++sequence;
    const socket = liveSocket(link);
    if (!isWanted()) return;
    takenAt = environment.now();
    told.clear();
    const isFirst = socket !== undefined && socket !== reportedTo;
    const [listed, window, isUnderPopup] = await Promise.all([
      api.tabs.query({}).catch(() => undefined),
      api.windows.getLastFocused({ windowTypes: ['normal', 'popup'] }).catch(() => undefined),
      isFirst && isPopupOpen(),
      titles.known,
    ]);
    // A newer event, a pause or another connection wins.
    if (!listed || snapshotNumber !== sequence || socket !== liveSocket(link) || !isWanted()) return;

    const tabs = listed.map((tab) => told.get(tab.id) ?? tab).filter(({ id }) => isAvailable(id));
    const front = tabs.find((tab) => tab.active && tab.windowId === window?.id && !tab.incognito);
    // Chromium says that a window under our popup isn't focused. Whoever has just connected there looks at their page all
    // the same. Later the popup tells nothing: it may stay open while they turn to the app.
    const focusedTab = window?.focused || isUnderPopup ? front : undefined;
    look(focusedTab);
    // However many tabs are open, the one in front has its chat, also once its user has turned to the app.
    const ordered = front && tabs.indexOf(front) >= MOST_TABS ? [front, ...tabs] : tabs;
    const allTabs = clean(ordered.slice(0, MOST_TABS));
    const publicTabs = allTabs.filter(isShown);
    const focused =
      focusedTab?.id !== undefined && publicTabs.some(({ id }) => id === focusedTab.id)
        ? { id: focusedTab.id, ...focus, windowActive: true }
        : null;
    if (socket) {
      reportedTo = socket;
      link.say({
        type: 'tabs',
        ...protocol.metadata(),
        updateControl: true,
        webAllowed: plugin().webAllowed(),
        focus: focused,
        followEnabled: link.followEnabled,
        version: api.runtime.getManifest().version,
        platform: build.platform,
        protocol: 2,
        browser: identity.name(),
        tabs: publicTabs,
        allTabs,
      });
    }
    const published = plugin().publish(allTabs, focused);
    if (socket) await status('connected', publicTabs.length);
    await published;
  }

  function schedule(): void {
    plugin().schedule();
    if (stopPending || !isWanted()) return;
    const soon = Math.abs(environment.now() - takenAt) < BETWEEN_SNAPSHOTS;
    stopPending = environment.after(soon ? BETWEEN_SNAPSHOTS : GATHERING, () => {
      stopPending = undefined;
      void snapshot();
    });
  }

  const outdated = () => {
    sequence++;
    schedule();
  };

  async function change(id: unknown, visible: unknown): Promise<void> {
    const { generation } = link;
    const gone = () => !link.enabled || generation !== link.generation || !isAvailable(id);
    if (gone() || !isAvailable(id) || typeof visible !== 'boolean') throw new Error('Tab unavailable');
    const tab = await api.tabs.get(id);
    if (gone()) throw new Error('Tab unavailable');
    if (tab.incognito || !classifyURL(tab.url).allowed) throw new Error('Protected tab unavailable');
    sequence++;
    await hidden.set(id, !visible);
    void clearBadge(id);
    await snapshot();
  }

  api.tabs.onCreated.addListener(({ id }) => {
    if (id !== undefined) removedTabs.delete(id);
    schedule();
  });
  api.tabs.onUpdated.addListener((_, { url }, tab) => {
    told.set(tab.id, tab);
    void titles.notice([tab]);
    if (url === undefined) schedule();
    else outdated();
  });
  api.tabs.onRemoved.addListener((id) => {
    markRemoved(id);
    titles.replace(id);
    hidden.replace(id);
    schedule();
  });
  api.tabs.onReplaced.addListener((added, old) => {
    markRemoved(old);
    titles.replace(old, added);
    removedTabs.delete(added);
    hidden.replace(old, added);
    schedule();
  });
  api.tabs.onActivated.addListener(outdated);
  api.windows.onFocusChanged.addListener(outdated);
  api.windows.onRemoved.addListener(schedule);

  return {
    /** The tab as it may leave the browser, once its title may be judged. */
    async clean(tab: BrowserTab) {
      await titles.known;
      return cleanTab(tab, !hidden.has(tab.id), titles);
    },
    snapshot,
    noticeTitles: titles.notice,
    schedule,
    outdated,
    cancel(): void {
      stopPending?.();
      stopPending = undefined;
    },
    /** Shows or hides a tab, one after another. False when it is gone or private, or the change can't be stored. */
    setVisibility(id: unknown, visible: unknown): Promise<boolean> {
      return inTurn(() => change(id, visible)).then(
        () => true,
        () => {
          // A report that was under way is dropped, or told what couldn't be stored.
          schedule();
          return false;
        },
      );
    },
  };
}

export type Tabs = ReturnType<typeof createTabs>;
