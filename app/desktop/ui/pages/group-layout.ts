// How the sidebar's groups stand on this device: their order, and which are folded.
import type { BrowserView } from '../../../shared/app-state.ts';
import { FAVOURITES, MANUAL } from '../../../shared/browsers/browser-groups.ts';
import { fieldsOf, isRecord } from '../../../shared/is-record.ts';

export type SavedPagesLayout = BrowserView;
/** The whole order, or one group. */
export type LayoutChange = { readonly order: readonly string[] } | { readonly id: string; readonly collapsed: boolean };

const MOST_GROUPS = 150;
/** The rank of groups that nobody has put in order: behind all others. */
const UNORDERED = 1000;

export const groupOf = (folder: string): string => `saved:${folder}`;

const isOrder = (value: unknown): value is string[] =>
  Array.isArray(value) &&
  value.length <= MOST_GROUPS &&
  value.every((id) => typeof id === 'string') &&
  new Set(value).size === value.length;

/** The layout after a change; undefined if the change makes no sense. */
export function laidOut(layout: SavedPagesLayout, change: unknown): SavedPagesLayout | undefined {
  const { order, id, collapsed } = fieldsOf(change);
  if (isOrder(order)) return { ...layout, order: [...order] };
  if (typeof id !== 'string' || typeof collapsed !== 'boolean') return undefined;
  return { ...layout, collapsed: { ...layout.collapsed, [id]: collapsed } };
}

/** Reads a stored layout; undefined if the copy is damaged. */
export function layoutIn(value: unknown): SavedPagesLayout | undefined {
  if (!isRecord(value) || !isOrder(value.order) || !isRecord(value.collapsed)) return undefined;
  const folded = Object.entries(value.collapsed).filter(
    (entry): entry is [string, boolean] => typeof entry[1] === 'boolean',
  );
  return { order: value.order, collapsed: Object.fromEntries(folded) };
}

/** What somebody arranged before the groups of saved pages took the place of two others. */
export function layoutBefore({ order = [], collapsed = {} }: Partial<BrowserView> = {}): SavedPagesLayout {
  const now = (id: string) => (id === FAVOURITES ? groupOf('favorites') : id === MANUAL ? groupOf('manual') : id);
  return {
    order: [...new Set(order.map(now))].slice(0, MOST_GROUPS),
    collapsed: Object.fromEntries(Object.entries(collapsed).map(([id, folded]) => [now(id), folded])),
  };
}

export const foldedIn = ({ collapsed }: SavedPagesLayout, id: string): boolean | undefined =>
  Object.hasOwn(collapsed, id) ? collapsed[id] : undefined;

export function inOrder<Group extends { readonly id: string }>(
  { order }: SavedPagesLayout,
  groups: readonly Group[],
): Group[] {
  const places = new Map(order.map((id, place) => [id, place]));
  const ranked = groups.map((group, at) => ({ group, rank: places.get(group.id) ?? UNORDERED + at }));
  return ranked.sort((one, other) => one.rank - other.rank).map(({ group }) => group);
}
