// What a browser's extension reports of its tabs, bounded and cleaned as it comes in.

import { LONGEST_ADDRESS } from '../../shared/addresses/address-text.ts';
import { type SanitizedTab, sanitizeTab, type TabId } from '../../shared/addresses/url-privacy.ts';
import type { HeardTabs, Platform, TabFocus } from '../../shared/browsers/extension-messages.ts';
import { isRecord } from '../../shared/is-record.ts';

export interface BrowserSnapshot {
  /** The user lets the web app see this browser and send it commands. */
  readonly webAllowed: boolean;
  readonly updateControl: boolean;
  readonly followEnabled: boolean;
  /** Empty when the extension doesn't tell it. */
  readonly version: string;
  readonly platform: Platform;
  readonly name: string;
  readonly controls: boolean;
  readonly tabs: readonly SanitizedTab[];
  /** Absent from old extensions; null when no public tab is in front. */
  readonly focus?: TabFocus | null;
  readonly at: number;
  /** The connection that brought this snapshot: only when that one ends, the snapshot goes. */
  readonly connection: object;
}

const MOST_TABS = 500;
const LONGEST_NAME = 30;
/** Clocks of one machine agree; this much may pass between reading and sending. */
const AHEAD = 120_000;

export const isTabId = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) >= 0;

function readFocus(value: unknown, now: number): TabFocus | null {
  if (!isRecord(value)) return null;
  const { id, revision, at, windowActive } = value;
  if (!Number.isSafeInteger(id) || !Number.isSafeInteger(revision)) return null;
  const known = Number.isSafeInteger(at) && Number(at) > 0 && Number(at) < now + AHEAD;
  return {
    id: Number(id),
    revision: Number(revision),
    ...(known ? { at: Number(at) } : {}),
    ...(typeof windowActive === 'boolean' ? { windowActive } : {}),
  };
}

const SENT = ['url', 'title', 'active', 'visible', 'privacyRestricted'] as const;

/** The one place where a browser's tab is judged; from here on its type says what it is. */
function readTab(value: unknown, known: ReadonlyMap<unknown, SanitizedTab>): SanitizedTab | null {
  if (!isRecord(value) || value.incognito) return null;
  const { id, url } = value;
  // Extensions send clean tabs, nearly all as they were: what was worked out for one stays with it.
  const before = known.get(id);
  if (before && SENT.every((field) => value[field] === before[field])) return before;
  if (typeof url !== 'string' || url.length > LONGEST_ADDRESS) return null;
  const tab = sanitizeTab({ ...value, id: isTabId(id) ? id : undefined });
  // An older extension may have taken a private tab for public. If the user has hidden it, its site's home must not
  // show them again.
  const isHidden = value.visible === false && value.privacyRestricted !== true;
  return tab?.privacyRestricted && isHidden ? null : tab;
}

function readTabs(listed: readonly unknown[], before: readonly SanitizedTab[]): readonly SanitizedTab[] {
  const known = new Map<TabId, SanitizedTab>();
  for (const tab of before) if (tab.id !== undefined) known.set(tab.id, tab);
  return listed
    .slice(0, MOST_TABS)
    .map((tab) => readTab(tab, known))
    .filter((tab) => tab !== null);
}

interface SnapshotParts {
  readonly browserName: string | undefined;
  readonly connection: object;
  /** What the same connection reported last. */
  readonly before: BrowserSnapshot | undefined;
  readonly now: number;
}

/** Nothing when the message has no list of tabs. */
export function readSnapshot(
  message: HeardTabs,
  { browserName, connection, before, now }: SnapshotParts,
): BrowserSnapshot | undefined {
  if (!Array.isArray(message.tabs)) return undefined;
  const controls = message.protocol === 2 && Array.isArray(message.allTabs);
  const listed = (controls ? message.allTabs : message.tabs) as readonly unknown[];
  const { version, browser } = message;
  const ownName = typeof browser === 'string' ? browser.slice(0, LONGEST_NAME) : '';
  return {
    webAllowed: message.webAllowed === true,
    updateControl: message.updateControl === true,
    followEnabled: message.followEnabled !== false,
    version: typeof version === 'string' && /^\d{1,5}(?:\.\d{1,5}){2,3}$/.test(version) ? version : '',
    platform: message.platform === 'firefox' ? 'firefox' : 'chromium',
    name: browserName ?? (ownName || 'Browser'),
    controls,
    tabs: readTabs(listed, before?.tabs ?? []),
    ...('focus' in message ? { focus: readFocus(message.focus, now) } : {}),
    at: now,
    connection,
  };
}
