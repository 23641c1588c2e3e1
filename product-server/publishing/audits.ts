// The pages of a state never change: what was found in them once holds.
import type { FileWork } from './file-thread.ts';
import type { PageAudit } from './page-audit.ts';
import type { PageState } from './states.ts';

export interface StateAudits {
  readonly served?: PageAudit | undefined;
  readonly working?: PageAudit | undefined;
}

interface Lying extends Pick<PageState, 'digest' | 'files'> {
  readonly folder: string;
}

export interface Audits {
  of(states: {
    readonly served: Lying | undefined;
    readonly working: Lying | undefined;
    /** While the server is busy, nobody waits for what isn't known yet. */
    readonly isBusy: boolean;
  }): Promise<StateAudits>;
}

export function createAudits(work: FileWork): Audits {
  let auditsByDigest = new Map<string, PageAudit>();

  async function find({ digest, files, folder }: Lying, isBusy: boolean): Promise<PageAudit | undefined> {
    const before = auditsByDigest.get(digest);
    if (before || isBusy) return before;
    // Somebody may build there just now: then the next look finds it.
    const found = await work({ kind: 'audit', folder, files }).catch(() => undefined);
    if (found?.audit) auditsByDigest.set(digest, found.audit);
    return found?.audit;
  }

  return {
    async of({ served, working, isBusy }) {
      const digests = [served?.digest, working?.digest];
      auditsByDigest = new Map([...auditsByDigest].filter(([digest]) => digests.includes(digest)));
      return {
        served: served && (await find(served, isBusy)),
        working: working && (await find(working, isBusy)),
      };
    },
  };
}
