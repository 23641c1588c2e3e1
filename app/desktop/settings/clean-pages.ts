import { sanitizeTab } from '../../shared/addresses/url-privacy.ts';
import { roomFor } from '../../shared/addresses/urls.ts';
import type { PageRecord } from './profile-fields.ts';

/** Pages added by hand, judged by today's rules. If two have the same room, the later one takes the earlier's place. */
export function cleanManualPages(pages: unknown): PageRecord[] {
  const kept = new Map<string, PageRecord>();
  for (const page of Array.isArray(pages) ? pages : []) {
    const tab = sanitizeTab(page);
    const room = tab && !tab.privacyRestricted ? roomFor(tab.url) : null;
    if (tab && room) kept.set(room.id, { ...page, url: tab.url, title: tab.title });
  }
  return [...kept.values()];
}
