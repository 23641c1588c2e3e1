// Who narrows down the tabs that others may learn of: the app, and each page of the web app. None of them adds any.
import type { BrowserApi } from '../browser-api.ts';
import { createSessionMap } from '../session-map.ts';

const MOST = 500;

/** The app, or the tab of a page. */
export type Owner = 'native' | number;

export function createPolicies(api: BrowserApi) {
  const policies = createSessionMap<Owner, readonly number[]>(api, 'presencePolicies');
  return {
    known: policies.known,
    /** Keeps the owner's list. With null, the owner has no say any more. True when anything changed. */
    async set(owner: Owner, allowed: unknown): Promise<boolean> {
      await policies.known;
      if (allowed === null) return policies.delete(owner);
      if (!Array.isArray(allowed) || allowed.length > MOST || !allowed.every(Number.isSafeInteger)) return false;
      const ids: number[] = [...new Set<number>(allowed)].sort((one, other) => one - other);
      // The app repeats its list all the time.
      if (policies.get(owner)?.join() === ids.join()) return false;
      policies.set(owner, ids);
      return true;
    },
    allow: (id: number): boolean => [...policies.values()].every((ids) => ids.includes(id)),
  };
}
