// What the user lets the extension do. It is read once for all who ask, and anew after every change.
import type { BrowserApi, Changes } from './browser-api.ts';
import { type Build, isSharing } from './builds.ts';

interface Allowed {
  /** This browser shares its tabs; nothing else works without that. */
  readonly sharing: boolean;
  readonly hints: boolean;
  readonly web: boolean;
  readonly quotes: boolean;
}

const KEYS = ['grantSetupComplete', 'enabled', 'activityEnabled', 'webEnabled', 'quoteEnabled'];
const NOTHING: Allowed = { sharing: false, hints: false, web: false, quotes: false };

/** What Firefox's users are asked for, beside the switch, before a public address of theirs goes to the server. */
export const HINTS_CONSENT = { data_collection: ['locationInfo'] };

export function createSwitches(api: BrowserApi, build: Build) {
  let allowed = NOTHING;
  /** Raised by every change: what was read before it counts no more. */
  let revision = 0;
  let reading: Promise<void> | undefined;

  async function read(): Promise<void> {
    const startRevision = revision;
    const stored = await api.storage.local.get(KEYS);
    const sharing = isSharing(build, stored);
    const hints = sharing && stored.activityEnabled === true;
    const agreed = hints && (!build.asksConsent || (await api.permissions.contains(HINTS_CONSENT)));
    if (startRevision !== revision) return ready();
    allowed = {
      sharing,
      hints: agreed,
      web: sharing && stored.webEnabled !== false,
      quotes: sharing && stored.quoteEnabled !== false,
    };
  }

  function ready(): Promise<void> {
    reading ??= read().catch(() => {
      reading = undefined;
    });
    return reading;
  }

  return {
    ready,
    now: () => allowed,
    revision: () => revision,
    concerns: (changes: Changes): boolean => KEYS.some((key) => changes[key]),
    /** Runs after every change. Without `changes`, it was the browser's own permissions that changed. */
    changed(changes: Changes = {}): Promise<void> {
      revision++;
      reading = undefined;
      const isOff = (key: string) => changes[key] !== undefined && changes[key].newValue !== true;
      // What was taken away ends now, however long reading takes.
      if (isOff('enabled') || (build.asksFirst && isOff('grantSetupComplete'))) allowed = NOTHING;
      allowed = {
        ...allowed,
        hints: allowed.hints && !isOff('activityEnabled'),
        web: allowed.web && !isOff('webEnabled'),
        quotes: allowed.quotes && !isOff('quoteEnabled'),
      };
      return ready();
    },
  };
}

export type Switches = ReturnType<typeof createSwitches>;
