// The tabs as they may leave the browser. Something changes all the time, mostly in one of hundreds: each is cleaned
// and measured when it comes, and again when it is another page or has another title.
import type { PublicTab, SanitizedTab } from '../shared/addresses/tab-sanitizer.ts';
import type { BrowserTab } from './browser-api.ts';
import type { HiddenTabs } from './hidden-tabs.ts';
import type { PrivateTitles } from './private-titles.ts';
import { sanitizeTab } from './site-keys.ts';

/** The app ends a connection that sends more at once; some room is left for what stands beside the tabs. */
const LONGEST_FRAME = 2 * 1024 * 1024 - 8192;

interface CleanedTab {
  readonly raw: BrowserTab;
  readonly visible: boolean;
  readonly clean: SanitizedTab | null;
  /** No news of the tab is still to come. */
  readonly isFinal: boolean;
  /** How many bytes the tab takes in the message. */
  readonly size: number;
}

export const isShown = (tab: SanitizedTab): tab is PublicTab => !tab.privacyRestricted && tab.visible;

/** A tab as it may leave the browser: without a title that a private page left behind. */
export const cleanTab = (raw: BrowserTab, visible: boolean, titles: PrivateTitles): SanitizedTab | null =>
  sanitizeTab({ ...raw, ...(titles.isPrivate(raw) ? { title: '' } : {}), visible });

export interface CleanerParts {
  readonly hidden: HiddenTabs;
  readonly titles: PrivateTitles;
  /** Runs for each tab that wasn't in the last list. */
  appeared(id: number): void;
}

export function createCleaner({ hidden, titles, appeared }: CleanerParts) {
  const encoder = new TextEncoder();
  let cleanedTabs: ReadonlyMap<number | undefined, CleanedTab> = new Map();

  function look(raw: BrowserTab): CleanedTab {
    const visible = !hidden.has(raw.id);
    const previous = cleanedTabs.get(raw.id);
    if (!previous && raw.id !== undefined) appeared(raw.id);
    if (
      previous?.isFinal &&
      previous.raw.url === raw.url &&
      previous.raw.title === raw.title &&
      previous.raw.active === raw.active &&
      previous.visible === visible
    ) {
      return previous;
    }
    const tab = cleanTab(raw, visible, titles);
    // The app shows the user of a private page at the home of its site. Anyone who has hidden the tab isn't there either.
    const clean = tab?.privacyRestricted && !visible ? null : tab;
    const length = clean ? encoder.encode(JSON.stringify(clean)).length + 1 : 0;
    // What is shown stands in the message twice.
    return { raw, visible, clean, isFinal: !titles.isAhead(raw), size: clean && isShown(clean) ? 2 * length : length };
  }

  /** The last tabs stay behind when all of them are too much for one message. */
  return (listed: readonly BrowserTab[]): readonly SanitizedTab[] => {
    const currentTabs = listed.map(look);
    cleanedTabs = new Map(currentTabs.map((each) => [each.raw.id, each]));
    let room = LONGEST_FRAME;
    const end = currentTabs.findIndex(({ size }) => {
      room -= size;
      return room < 0;
    });
    return (end < 0 ? currentTabs : currentTabs.slice(0, end)).map(({ clean }) => clean).filter((tab) => tab !== null);
  };
}
