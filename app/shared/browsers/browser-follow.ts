// Which tab the app could follow: the one that the user turned to last, in whichever browser.

import { withoutWww } from '../addresses/hosts.ts';
import { canonicalize } from '../addresses/urls.ts';
import type { BrowserTabRow, FollowTarget } from '../app-state.ts';
import { MAKER_HOST, PRODUCT_HOST } from '../build-settings.ts';

/** Clocks of one machine agree; this much may pass between reading and comparing. */
const AHEAD = 120_000;
const OWN_HOSTS = new Set([PRODUCT_HOST, MAKER_HOST].map(withoutWww));

/** Our own web app shows pages itself: following it would show it beside itself. */
export function followable(raw: unknown): boolean {
  const url = typeof raw === 'string' ? URL.parse(raw) : null;
  if (!url) return false;
  const isApp = OWN_HOSTS.has(withoutWww(url.hostname)) && /^\/app(?:\/|$)/.test(url.pathname);
  return !isApp && canonicalize(raw) !== null;
}

type FollowedTab = Pick<BrowserTabRow, 'id' | 'url' | 'title' | 'active'> &
  Partial<Pick<BrowserTabRow, 'visible' | 'privacyRestricted' | 'publicHomeProjection'>>;

export interface FollowedBrowser {
  readonly tabs: readonly FollowedTab[];
  /** Absent from old extensions; null when no public tab is in front. */
  readonly focus?: {
    readonly id: number;
    readonly revision: number;
    readonly at?: number;
    readonly windowActive?: boolean;
  } | null;
}

export interface BrowserFollow {
  observe(browser: string, seen: FollowedBrowser, allowed: boolean): FollowTarget | null;
  pending(): FollowTarget | null;
  /** With a key, it drops only the target that has it. */
  clear(key?: number): void;
  remove(browser: string): void;
  reset(): void;
}

interface SeenBrowser {
  readonly signature: string;
  readonly allowed: boolean;
  readonly active: ReadonlySet<string>;
}

const tabKey = ({ id, url }: FollowedTab) => JSON.stringify([id, url]);

export function createBrowserFollow(now: () => number = Date.now): BrowserFollow {
  const browsers = new Map<string, SeenBrowser>();
  let serial = 0;
  let target: FollowTarget | null = null;
  let newest = 0;

  const dropOf = (browser: string) => {
    if (target?.browser === browser) target = null;
  };

  function choose({ tabs, focus }: FollowedBrowser, active: readonly FollowedTab[], before: SeenBrowser | undefined) {
    if (focus !== undefined) {
      return focus && focus.windowActive !== false ? tabs.find(({ id }) => id === focus.id) : undefined;
    }
    const fresh = active.find((tab) => !before?.active.has(tabKey(tab)));
    return fresh ?? (active.length === 1 ? active[0] : undefined);
  }

  return {
    observe(browser, seen, allowed) {
      const { tabs, focus } = seen;
      const active = tabs.filter((tab) => tab.active);
      const previous = browsers.get(browser);
      const focusedTab = choose(seen, active, previous);
      const activeKeys = active.map(tabKey);
      const signature =
        focus === undefined ? activeKeys.join() : JSON.stringify([focus?.id, focus?.revision, focusedTab?.url ?? '']);
      browsers.set(browser, { signature, allowed, active: new Set(activeKeys) });
      if (!allowed) {
        dropOf(browser);
        return target;
      }
      if (previous?.allowed && previous.signature === signature) return target;
      // A public home that stands for a private tab is nothing that the user turned to.
      if (!focusedTab || focusedTab.privacyRestricted || focusedTab.publicHomeProjection) return target;
      const { id, url, title } = focusedTab;
      if (focusedTab.visible === false || !followable(url)) return target;
      if (focus?.at !== undefined) {
        // The clock was set back: measured by the time before that, everything would come too late.
        if (newest > now() + AHEAD) newest = 0;
        // This is a late report of an older switch, mostly from another browser.
        if (focus.at < newest) return target;
        newest = focus.at;
      }
      target = { key: ++serial, browser, tab: id, url, title: title || new URL(url).hostname };
      return target;
    },
    pending: () => target,
    clear(key) {
      if (key === undefined || target?.key === key) target = null;
    },
    remove(browser) {
      browsers.delete(browser);
      dropOf(browser);
    },
    reset() {
      browsers.clear();
      target = null;
      newest = 0;
    },
  };
}
