// Pages opened for this run of the app. They come back after no restart, and nothing saved may point to them.
import { roomFor } from '../addresses/urls.ts';
import { addressOf } from './layer-tabs.ts';
import type { LayerTarget, WorkspaceRecord } from './workspace.ts';

/** Pages by the id of their room. */
export type Pages = { has(id: string): boolean };

function pageOf(target: LayerTarget | null | undefined): string | undefined {
  return roomFor(addressOf(target))?.id;
}

/** Sets and clears the marks. Only pinning a page takes its mark away. */
export function markSessionWorkspace(workspace: WorkspaceRecord | undefined, session: Pages, manual: Pages): void {
  if (!workspace) return;
  const markEntry = (entry: { sessionOnly?: boolean }, page: string | undefined) => {
    if (page === undefined) return;
    if (manual.has(page)) delete entry.sessionOnly;
    else if (session.has(page)) entry.sessionOnly = true;
  };
  const { layerTarget, lastLayerTarget, layerTabs = [], layerWindows = [], chatTabs } = workspace;
  for (const target of [layerTarget, lastLayerTarget, ...layerTabs, ...layerWindows]) {
    if (target) markEntry(target, pageOf(target));
  }
  for (const tab of chatTabs) markEntry(tab, tab.page);
}

/** The copy that may be saved. The given record stays as it is. */
export function durableWorkspace(workspace: WorkspaceRecord | undefined): WorkspaceRecord {
  const copy = structuredClone(workspace ?? ({} as WorkspaceRecord));
  const lasting = (entry: { sessionOnly?: boolean }) => !entry.sessionOnly;
  const { layerTarget, lastLayerTarget, layerTabs = [], chatTabs = [] } = copy;
  const passing = new Set<string | null | undefined>([
    ...chatTabs.filter((tab) => tab.sessionOnly).map(({ page }) => page),
    ...[layerTarget, lastLayerTarget, ...layerTabs].filter((target) => target?.sessionOnly).map(pageOf),
  ]);
  const tabs = layerTabs.filter(lasting);
  if (copy.layerTabs) copy.layerTabs = tabs;
  if (layerTarget?.sessionOnly) copy.layerTarget = tabs.at(-1) ?? null;
  if (lastLayerTarget?.sessionOnly) copy.lastLayerTarget = copy.layerTarget ?? null;
  if (copy.layerWindows) copy.layerWindows = copy.layerWindows.filter(lasting);
  if (copy.chatTabs) copy.chatTabs = chatTabs.filter(lasting);
  if (copy.selectedPage && passing.has(copy.selectedPage)) {
    copy.selected = null;
    copy.selectedPage = null;
  }
  return copy;
}

/** Drops the pages that nothing shows any more. True when there were some. */
export function pruneSessionPages(
  session: Map<string, unknown>,
  workspace: WorkspaceRecord,
  chats: readonly { readonly page: string }[],
  targets: readonly LayerTarget[] = [],
): boolean {
  const shown = new Set([
    ...chats.map(({ page }) => page),
    ...[...(workspace.layerTabs ?? []), ...targets].map((target) => pageOf(target)),
  ]);
  const unused = [...session.keys()].filter((page) => !shown.has(page));
  for (const page of unused) session.delete(page);
  return unused.length > 0;
}
