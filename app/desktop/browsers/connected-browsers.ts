// The browsers that are connected now, as the app sees them: their tabs, less what the user hid.

import { projectPublicTab, shownTab } from '../../shared/addresses/public-tab-context.ts';
import type { SanitizedTab, TabId } from '../../shared/addresses/url-privacy.ts';
import { chatsFor } from '../../shared/addresses/urls.ts';
import type { BrowserGroup, BrowserTabRow } from '../../shared/app-state.ts';
import type { PageRules } from '../chat/page-rules.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { isExcluded, mayStandForExcluded } from '../settings/excluded-hosts.ts';
import type { PageRecord } from '../settings/profile-fields.ts';
import { tabRuleKey } from '../settings/settings-profiles.ts';
import {
  type BrowserEntry,
  browserGroups,
  type CatalogRules,
  isShown,
  markHidden,
  type OpenPlace,
  pageAllowed,
  preferences,
} from './browser-catalog.ts';
import type { BrowserSnapshot } from './browser-snapshot.ts';
import { createVisibility, type Visibility } from './tab-visibility.ts';

export interface ConnectedBrowsers {
  /** What each browser told last, in the order in which they first sent their tabs. */
  readonly snapshots: ReadonlyMap<string, BrowserSnapshot>;
  readonly groups: readonly BrowserGroup[];
  /** True when the user's rules are no longer the same. */
  set(browser: string, snapshot: BrowserSnapshot): boolean;
  /** False when a newer connection of the same browser has taken over. */
  remove(browser: string, connection: object): boolean;
  /** Notes the user's choice for a tab. It holds until the browser itself says the same. */
  choose(browser: string, tab: TabId, visible: boolean): void;
  readonly carryOut: Visibility['carryOut'];
  /** Makes all groups anew from the snapshots, the pages added by hand and the user's rules. */
  refresh(): readonly BrowserEntry[];
  /** Makes only those groups anew whose browsers have told something new. The user's rules must be the same. */
  refreshReported(): readonly BrowserEntry[];
  row(browser: unknown, tab: unknown): BrowserTabRow | undefined;
  /** The address of a row that others may see. */
  shownAddress(browser: unknown, tab: unknown): string | undefined;
  allows(url: string): boolean;
  /** Like `allows`, also for a page that no browser shows any more: then the places where it is open tell it. */
  allowsOpen(url: string, places: readonly OpenPlace[]): boolean;
  /** Notes in the places where a page is open whether the user hides there, and tells whether that is new. */
  markHidden(url: string, places: readonly OpenPlace[]): boolean;
}

export function createConnectedBrowsers(parts: {
  readonly config: AppSettings;
  manualPages(): ReadonlyMap<string, PageRecord>;
  hidden(): PageRules;
}): ConnectedBrowsers {
  const { config } = parts;
  const snapshots = new Map<string, BrowserSnapshot>();
  const visibility = createVisibility();
  let groups: readonly BrowserGroup[] = [];
  const rulesNow = (): CatalogRules => ({
    excluded: (host) => isExcluded(host, config.excluded),
    excludedHome: (host) => mayStandForExcluded(host, config.excluded),
    hiddenPage: (url) => parts.hidden().has(url),
    rows: new WeakMap(),
  });
  let rules = rulesNow();
  /** The entries of browsers that have told nothing new since. */
  const resting = new Map<string, BrowserEntry>();

  function entry(id: string, { name, controls, tabs }: BrowserSnapshot): BrowserEntry {
    const ruled = Object.keys(config.tabRules).length > 0;
    const hides = (url: string) => ruled && config.tabRules[tabRuleKey(id, url)] === false;
    const shown = tabs.map((each): SanitizedTab => {
      const tab = shownTab(each);
      return tab.visible && hides(tab.url) ? { ...tab, visible: false } : tab;
    });
    return { id, name, controls, tabs: visibility.apply(id, shown) };
  }

  /** A tab shown again in the browser itself is meant for the app, too, which had hidden it for good. */
  function takeShown(id: string, before: readonly SanitizedTab[], now: readonly SanitizedTab[]): boolean {
    const hidden = before.filter((tab) => tab.id !== undefined && !tab.visible && !tab.privacyRestricted);
    const addresses = new Map(hidden.map((tab) => [tab.id, tab.url]));
    const lifted = now
      .filter((tab) => tab.visible && addresses.get(tab.id) === tab.url && !visibility.isAwaited(id, tab.id))
      .map(({ url }) => tabRuleKey(id, url))
      .filter((rule) => config.tabRules[rule] === false);
    for (const rule of lifted) delete config.tabRules[rule];
    return lifted.length > 0;
  }

  const byHand = () =>
    [...parts.manualPages()].flatMap(([id, { url, title, visible = true }]): SanitizedTab[] => {
      const page = projectPublicTab({ id, url, title });
      if (!page) return [];
      return [page.visible && !visible ? { ...page, visible } : page];
    });

  function refreshReported(): readonly BrowserEntry[] {
    const entries = [...snapshots].map(([id, snapshot]) => resting.get(id) ?? entry(id, snapshot));
    const same = new Set(resting.keys());
    groups = browserGroups(entries, byHand(), preferences(config.browserView), rules, groups, same);
    for (const each of entries) resting.set(each.id, each);
    return entries;
  }

  function allowsOpen(url: string, places: readonly OpenPlace[]): boolean {
    const page = chatsFor(url)?.page.id;
    return page === undefined || pageAllowed(groups, page, places);
  }

  const row = (browser: unknown, tab: unknown) =>
    groups.find(({ id }) => id === browser)?.tabs.find(({ id }) => id === tab);

  return {
    snapshots,
    get groups() {
      return groups;
    },
    set(browser, snapshot) {
      const before = snapshots.get(browser);
      snapshots.set(browser, snapshot);
      resting.delete(browser);
      if (before?.connection === snapshot.connection) return takeShown(browser, before.tabs, snapshot.tabs);
      // A browser that was away never heard what was asked of it. Whatever the user hid there has a rule, too.
      visibility.remove(browser);
      return false;
    },
    remove(browser, connection) {
      if (snapshots.get(browser)?.connection !== connection) return false;
      snapshots.delete(browser);
      resting.delete(browser);
      visibility.remove(browser);
      return true;
    },
    choose: visibility.set,
    carryOut: visibility.carryOut,
    refresh() {
      resting.clear();
      rules = rulesNow();
      return refreshReported();
    },
    refreshReported,
    row,
    shownAddress(browser, tab) {
      const found = row(browser, tab);
      return found && isShown(found) ? found.url : undefined;
    },
    allows: (url) => allowsOpen(url, []),
    allowsOpen,
    markHidden: (url, places) => markHidden(groups, chatsFor(url)?.page.id ?? '', places),
  };
}

export const shownTabs = (group: BrowserGroup | undefined): readonly BrowserTabRow[] =>
  group?.tabs.filter(isShown) ?? [];
