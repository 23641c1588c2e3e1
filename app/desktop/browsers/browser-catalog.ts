// The sidebar's groups: one for each browser with a row for each tab, and one for the pages that were added by hand.

import type { SanitizedTab } from '../../shared/addresses/url-privacy.ts';
import { chatsFor } from '../../shared/addresses/urls.ts';
import type { BrowserGroup, BrowserTabRow, BrowserView } from '../../shared/app-state.ts';
import { MANUAL } from '../../shared/browsers/browser-groups.ts';
import { fieldsOf, isRecord } from '../../shared/is-record.ts';
import { layerFor } from '../../shared/layers/second-layer.ts';
import { rowId } from './tab-visibility.ts';

const MOST = 100;
const LONGEST_ID = 160;

export interface BrowserEntry {
  readonly id: string;
  readonly name: string;
  readonly controls: boolean;
  /** All tabs as the app shows them, hidden ones included. */
  readonly tabs: readonly SanitizedTab[];
}

export interface CatalogRules {
  excluded(host: string): boolean;
  /** Whether the home of a site that stands for a private tab is excluded. */
  excludedHome(host: string): boolean;
  hiddenPage(url: string): boolean;
  /** The rows that were made of tabs by these very rules. */
  readonly rows: WeakMap<SanitizedTab, BrowserTabRow>;
}

const isId = (value: unknown): value is string =>
  typeof value === 'string' && value.length >= 1 && value.length <= LONGEST_ID;

export function preferences(value: unknown): { order: string[]; collapsed: Record<string, boolean> } {
  const { order, collapsed } = fieldsOf(value);
  const folded = isRecord(collapsed) ? Object.entries(collapsed).filter(([id, on]) => isId(id) && on === true) : [];
  return {
    order: Array.isArray(order) ? [...new Set(order.filter(isId))].slice(0, MOST) : [],
    collapsed: Object.fromEntries(folded.slice(0, MOST).map(([id]) => [id, true])),
  };
}

export function browserGroups(
  browsers: readonly BrowserEntry[],
  manual: readonly SanitizedTab[],
  { order, collapsed }: BrowserView,
  rules: CatalogRules,
  previousGroups: readonly BrowserGroup[] = [],
  /** Browsers whose groups stay, since neither they nor the rules have changed. */
  resting: ReadonlySet<string> = new Set(),
): BrowserGroup[] {
  const byHand = { id: MANUAL, name: 'Manuell hinzugefügt', controls: true, tabs: manual };
  const rank = (id: string) => {
    const place = order.indexOf(id);
    return place < 0 ? MOST : place;
  };
  return [...browsers, ...(manual.length > 0 ? [byHand] : [])]
    .map(({ id, name, controls, tabs }): BrowserGroup => {
      const last = previousGroups.find((group) => group.id === id);
      if (last && resting.has(id)) return last;
      const known = new Map(last?.tabs.map((tab) => [tab.id, tab]));
      const rows = tabs
        .map((tab, place) => knownRow(tab, place, rules))
        .filter((each) => each !== null)
        .map((each) => keepUnchangedRow(each, known.get(each.id)));
      return {
        id,
        name,
        collapsed: collapsed[id] === true,
        controls,
        tabs: rows,
        count: rows.length,
        visibleCount: rows.filter(isShown).length,
      };
    })
    .sort((one, other) => rank(one.id) - rank(other.id));
}

export const isShown = ({ visible, excluded }: BrowserTabRow): boolean => visible && !excluded;

/** The very row that stood there before, if nothing in it is new: only what changed travels to the windows. */
function keepUnchangedRow(row: BrowserTabRow, before: BrowserTabRow | undefined): BrowserTabRow {
  if (!before || row === before) return row;
  // Thousands of rows are compared each time, and a list of their fields would take longer than comparing them.
  for (const field in row) if (row[field as keyof BrowserTabRow] !== before[field as keyof BrowserTabRow]) return row;
  return before;
}

function knownRow(tab: SanitizedTab, place: number, rules: CatalogRules): BrowserTabRow | null {
  const known = rules.rows.get(tab);
  if (known) return known;
  const made = row(tab, place, rules);
  // The row of a tab without an id depends on the tab's place, too.
  if (made && tab.id !== undefined) rules.rows.set(tab, made);
  return made;
}

function row(tab: SanitizedTab, place: number, rules: CatalogRules): BrowserTabRow | null {
  const { active, url, title } = tab;
  const id = rowId(tab, place);
  if (tab.privacyRestricted) {
    return {
      id,
      active,
      pageId: null,
      siteId: null,
      layerId: null,
      url,
      host: new URL(url).hostname,
      title,
      visible: false,
      permanentHidden: false,
      excluded: true,
      privacyRestricted: true,
      privacyReason: tab.privacyReason,
    };
  }
  const chats = chatsFor(url);
  if (!chats) return null;
  const { host } = chats.page;
  const permanentHidden = rules.hiddenPage(url);
  const publicHomeProjection = tab.publicHomeProjection === true;
  return {
    id,
    active,
    pageId: chats.page.id,
    siteId: chats.site.id,
    layerId: layerFor(url)?.id ?? null,
    url,
    host,
    title: title || host,
    visible: tab.visible && !permanentHidden,
    permanentHidden,
    excluded: rules.excluded(host) || (publicHomeProjection && rules.excludedHome(host)),
    privacyRestricted: false,
    publicHomeProjection,
  };
}

const rowsOf = (groups: readonly BrowserGroup[], pageId: string) =>
  groups.flatMap(({ tabs }) => tabs.filter((tab) => tab.pageId === pageId));

/** Where a page stands open in the app. */
export interface OpenPlace {
  /** The user had hidden the page's last tab. A place that is opened anew has no such mark. */
  hidden?: boolean;
}

/** Whether others may see the user on a page: one of its tabs is visible or, without any tab, a place isn't marked. */
export function pageAllowed(groups: readonly BrowserGroup[], pageId: string, places: readonly OpenPlace[]): boolean {
  const rows = rowsOf(groups, pageId);
  return rows.length > 0 ? rows.some(isShown) : places.length === 0 || places.some(({ hidden }) => !hidden);
}

/**
 * Marks all places of a page as its tabs are, and tells whether that is new. Without any tab they stay as they were: one
 * that closes shows nobody. Whoever opens the page anew in one place wants to be seen in all.
 */
export function markHidden(groups: readonly BrowserGroup[], pageId: string, places: readonly OpenPlace[]): boolean {
  // Pages and domains that are kept out for good have lists of their own.
  const rows = rowsOf(groups, pageId).filter(({ excluded, permanentHidden }) => !excluded && !permanentHidden);
  const hidden = rows.length > 0 ? !rows.some(({ visible }) => visible) : places.every((place) => place.hidden);
  const changed = places.filter((place) => (place.hidden === true) !== hidden);
  for (const place of changed) {
    if (hidden) place.hidden = true;
    else delete place.hidden;
  }
  return changed.length > 0;
}
