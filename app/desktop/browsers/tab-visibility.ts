// What the user chose in the app counts at once, also for a browser that applies it late or never.
import type { SanitizedTab, TabId } from '../../shared/addresses/url-privacy.ts';

/** Old extensions send no ids: there the place in the list stands for the tab. */
export const rowId = ({ id }: SanitizedTab, place: number): TabId => id ?? `legacy-${place}`;

export interface Visibility {
  set(browser: string, tab: TabId, visible: boolean): void;
  /** Asks the browser to do what the user chose for the tab. */
  carryOut(browser: string, tab: TabId, ask: () => Promise<boolean>): Promise<boolean>;
  /** The browser is still at that: what it says of the tab is the app's doing, and maybe an earlier choice. */
  isAwaited(browser: string, tab: TabId | undefined): boolean;
  apply(browser: string, tabs: readonly SanitizedTab[]): readonly SanitizedTab[];
  remove(browser: string): void;
}

export function createVisibility(): Visibility {
  const chosen = new Map<string, Map<TabId, boolean>>();
  const underWay = new Set<{ readonly browser: string; readonly tab: TabId }>();
  return {
    set(browser, tab, visible) {
      const tabs = chosen.get(browser) ?? new Map<TabId, boolean>();
      tabs.set(tab, visible);
      chosen.set(browser, tabs);
    },
    carryOut(browser, tab, ask) {
      const asked = { browser, tab };
      underWay.add(asked);
      return ask().finally(() => underWay.delete(asked));
    },
    isAwaited: (browser, tab) =>
      tab !== undefined &&
      (chosen.get(browser)?.has(tab) === true ||
        [...underWay].some((asked) => asked.browser === browser && asked.tab === tab)),
    apply(browser, tabs) {
      const wanted = chosen.get(browser);
      if (!wanted) return tabs;
      const gone = new Set(wanted.keys());
      const applied = tabs.map((tab, place) => {
        const id = rowId(tab, place);
        const visible = wanted.get(id);
        // Once the browser says the same, it is believed again.
        if (visible === undefined || visible === tab.visible || tab.privacyRestricted) return tab;
        gone.delete(id);
        return { ...tab, visible };
      });
      for (const id of gone) wanted.delete(id);
      if (wanted.size === 0) chosen.delete(browser);
      return applied;
    },
    remove: (browser) => void chosen.delete(browser),
  };
}
