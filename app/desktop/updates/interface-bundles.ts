// The pages of this run: from the newest bundle that works, else from the installed program.
import { join } from 'node:path';
import { readRegularFile } from '../../../platform/files/read-regular.ts';
import { type Fetch, jsonOf, succeeded } from '../../../platform/network/client.ts';
import { MAKER_HOST } from '../../shared/build-settings.ts';
import { releaseInfo } from '../../shared/updates/release-info.ts';
import { type BundleStore, manager } from './bundle-store.ts';
import type { SignedEnvelope } from './signed-envelope.ts';

const FEED = `https://${MAKER_HOST}/desktop-ui.json`;
const TIMEOUT = 15_000;
const FEED_LIMIT = 29_360_128;

export interface InterfaceBundles {
  /** The folder that holds `desktop/ui` and `shared`. */
  folder(): string;
  uiFile(name: string): string;
  confirmBoot(): void;
  rollback(): boolean;
  /** Rolls back, and tells whether the next start shows another interface. */
  restoreInterface(): boolean;
  /** True when a newer bundle waits for the next start. Nothing when the feed had none to give. */
  refresh(fetch: Fetch): Promise<boolean | undefined>;
  cleanUp(): void;
}

export function createInterfaceBundles(options: {
  readonly profile: string;
  /** The installed program's pages; the key that signs bundles lies beside them. */
  readonly installed: string;
  readonly core?: string;
}): InterfaceBundles {
  const { profile, installed, core = releaseInfo.technicalVersion } = options;
  let openedStore: BundleStore | undefined;
  let failure: unknown;
  /** Opens the store once for each run, even if that fails: pages must not change under a window that loads them. */
  const store = () => {
    if (failure) throw failure;
    try {
      openedStore ??= manager({
        root: join(profile, 'renderer-bundles'),
        installed,
        key: readRegularFile(join(installed, 'update-public-key.pem'), 10_000).toString('utf8'),
        core,
      });
      return openedStore;
    } catch (error) {
      failure = error;
      throw error;
    }
  };
  /** A store that can't be opened never keeps a window from loading. */
  const folder = () => {
    try {
      return store().folder;
    } catch {
      return installed;
    }
  };
  return {
    folder,
    uiFile: (name) => join(folder(), 'desktop/ui', name),
    confirmBoot() {
      try {
        store().confirm();
      } catch {
        // The next start undoes the promotion: an old interface is better than none.
      }
    },
    rollback: () => store().rollback(),
    restoreInterface() {
      const before = store().active;
      store().rollback();
      return store().active !== before;
    },
    cleanUp() {
      try {
        store().cleanUp();
      } catch {
        // The next start tries again.
      }
    },
    async refresh(fetch) {
      try {
        const headers = { 'Cache-Control': 'no-cache' };
        const reply = await fetch({ url: FEED, timeout: TIMEOUT, limit: FEED_LIMIT, headers });
        if (!succeeded(reply)) return undefined;
        store().stage(jsonOf(reply) as SignedEnvelope);
        return true;
      } catch {
        return false;
      }
    },
  };
}
