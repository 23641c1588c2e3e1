// The user's other browsers, as the app tells of them: bounded and cleaned once more before a page sees them.
import type { SanitizedTab } from '../../shared/addresses/tab-sanitizer.ts';
import type { HubBrowser, TabFocus } from '../../shared/browsers/extension-messages.ts';
import { isRecord } from '../../shared/is-record.ts';
import { isShown } from '../clean-tabs.ts';
import { sanitizeTab } from '../site-keys.ts';

const MOST_BROWSERS = 20;
const MOST_TABS = 500;

const text = (value: unknown, most: number) => (typeof value === 'string' ? value.slice(0, most) : '');

function focusIn(value: unknown, tabs: readonly SanitizedTab[]): TabFocus | null {
  if (!isRecord(value) || !tabs.some((tab) => tab.id === value.id && isShown(tab))) return null;
  const { id, revision, at, windowActive } = value;
  return {
    id: Number(id),
    revision: Number(revision),
    ...(Number.isSafeInteger(at) ? { at: Number(at) } : {}),
    ...(typeof windowActive === 'boolean' ? { windowActive } : {}),
  };
}

function browserIn(value: unknown): HubBrowser | [] {
  if (!isRecord(value)) return [];
  const listed: readonly unknown[] = Array.isArray(value.tabs) ? value.tabs.slice(0, MOST_TABS) : [];
  const tabs = listed.map((tab) => (isRecord(tab) ? sanitizeTab(tab) : null)).filter((tab) => tab !== null);
  return {
    clientId: text(value.clientId, 80),
    name: text(value.name, 30) || 'Browser',
    version: text(value.version, 24),
    platform: value.platform === 'firefox' ? 'firefox' : 'chromium',
    updateControl: value.updateControl === true,
    followEnabled: value.followEnabled !== false,
    focus: focusIn(value.focus, tabs),
    tabs,
  };
}

export const browsersIn = (list: unknown): readonly HubBrowser[] =>
  Array.isArray(list) ? list.slice(0, MOST_BROWSERS).flatMap(browserIn) : [];
