// What the user chose in the app counts at once, also for a browser that applies it late or never.
import type { SanitizedTab, TabId } from '../../shared/addresses/url-privacy.ts';

/** Old extensions send no ids: there the place in the list stands for the tab. */
export const rowId = ({ id }: SanitizedTab, place: number): TabId => id ?? `legacy-${place}`;

export interface Visibility {
  set(browser: string, tab: TabId, visible: boolean): void;
  /** Asks the browser to do what the user chose for the tab. */
  carryOut(browser: string, tab: TabId, ask: () => Promise<boolean>): Promise<boolean>;
  /** The browser still applies a choice: what it says of the tab is the app's doing, and maybe an earlier choice. */
  isAwaited(browser: string, tab: TabId | undefined): boolean;
  apply(browser: string, tabs: readonly SanitizedTab[]): readonly SanitizedTab[];
  remove(browser: string): void;
}

export function createVisibility(): Visibility {
  const visibilityByBrowser = new Map<string, Map<TabId, boolean>>();
  const underWay = new Set<{ readonly browser: string; readonly tab: TabId }>();
  return {
    set(browser, tab, visible) {
      const tabs = visibilityByBrowser.get(browser) ?? new Map<TabId, boolean>();
      tabs.set(tab, visible);
      visibilityByBrowser.set(browser, tabs);
    },
    carryOut(browser, tab, ask) {
      const asked = { browser, tab };
      underWay.add(asked);
      return ask().finally(() => underWay.delete(asked));
    },
    isAwaited: (browser, tab) =>
      tab !== undefined &&
      (visibilityByBrowser.get(browser)?.has(tab) === true ||
        [...underWay].some((asked) => asked.browser === browser && asked.tab === tab)),
    apply(browser, tabs) {
      const visibilityByTab = visibilityByBrowser.get(browser);
      if (!visibilityByTab) return tabs;
      const vanishedTabs = new Set(visibilityByTab.keys());
      const applied = tabs.map((tab, place) => {
        const id = rowId(tab, place);
        const visible = visibilityByTab.get(id);
        // Once the browser says the same, it is believed again.
        if (visible === undefined || visible === tab.visible || tab.privacyRestricted) return tab;
        vanishedTabs.delete(id);
        return { ...tab, visible };
      });
      for (const id of vanishedTabs) visibilityByTab.delete(id);
      if (visibilityByTab.size === 0) visibilityByBrowser.delete(browser);
      return applied;
    },
    remove: (browser) => void visibilityByBrowser.delete(browser),
  };
}
