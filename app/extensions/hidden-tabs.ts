// The tabs that the user hid. They last while the browser runs, longer than the worker.
import type { BrowserApi } from './browser-api.ts';

export function createHiddenTabs(api: BrowserApi) {
  const hidden = new Set<number>();
  let isRestored = false;
  /** The browser may wake the worker with news of a hidden tab, before storage has told which are hidden. */
  const waitingChanges: (() => void)[] = [];

  const store = () => api.storage.local.set({ hiddenTabIds: [...hidden] });

  function whenKnown(change: () => void): void {
    if (isRestored) change();
    else waitingChanges.push(change);
  }

  return {
    has: (id: unknown): boolean => typeof id === 'number' && hidden.has(id),
    /** Whether the tab is certainly not hidden. */
    shows: (id: number): boolean => isRestored && !hidden.has(id),
    restore(ids: unknown): void {
      if (isRestored) return;
      isRestored = true;
      for (const id of Array.isArray(ids) ? ids : []) if (Number.isSafeInteger(id)) hidden.add(id);
      for (const change of waitingChanges.splice(0)) change();
    },
    /** Fails, and changes nothing, when it can't be stored. */
    async set(id: number, hide: boolean): Promise<void> {
      if (hidden.has(id) === hide) return;
      const put = (on: boolean) => (on ? hidden.add(id) : hidden.delete(id));
      put(hide);
      await store().catch((error) => {
        put(!hide);
        throw error;
      });
    },
    /** The tab is gone, or lives on under another id. */
    replace(id: number, by?: number): void {
      whenKnown(() => {
        if (!hidden.delete(id)) return;
        if (by !== undefined) hidden.add(by);
        void store().catch(() => undefined);
      });
    },
    /** Forgets all of them: ids of tabs mean nothing in the browser's next run. */
    async forget(): Promise<void> {
      isRestored = true;
      waitingChanges.length = 0;
      hidden.clear();
      await store();
    },
  };
}

export type HiddenTabs = ReturnType<typeof createHiddenTabs>;
