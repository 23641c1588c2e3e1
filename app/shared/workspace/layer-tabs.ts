// The Second Layers that stand as tabs in the main window: one for each layer, one of them active,
// at most one that follows the browser. They live in the workspace record, which is cleaned at every use.

import { isPublicCommunityHome, projectPublicTab } from '../addresses/public-tab-context.ts';
import { sanitizeTab } from '../addresses/url-privacy.ts';
import { canonicalize } from '../addresses/urls.ts';
import type { ChatRoom, OpenLayer } from '../app-state.ts';
import { layerFor } from '../layers/second-layer.ts';
import { isLayerId } from '../server-ids.ts';
import { UserError } from '../user-error.ts';
import type { LayerPage, LayerTarget, WorkspaceRecord } from './workspace.ts';

/** The id of the layer that a target opens. Other targets may have an id as well: that of a person, say. */
export function layerOf(target: LayerTarget | null | undefined): string | undefined {
  if (target?.type === 'page') return layerFor(target.page?.url)?.id;
  return target?.type === 'layer' && isLayerId(target.id) ? target.id : undefined;
}

/** The page that a target is about, also where somebody came for one post. */
export const addressOf = (target: Pick<LayerTarget, 'page' | 'url'> | null | undefined): string | undefined =>
  target?.page?.url ?? target?.url;

/** All targets that are open, also in windows of their own. */
export const openTargets = ({ layerTarget, layerTabs = [], layerWindows = [] }: WorkspaceRecord): LayerTarget[] =>
  [layerTarget, ...layerTabs, ...layerWindows].filter((target) => target !== null);

export function key(target: LayerTarget | null | undefined): string | undefined {
  const id = layerOf(target);
  return id && `embedded:${id}`;
}

/** What was public once may be private by today's rules. */
function cleanPage<Page extends { url?: string; title?: string }>(page: Page) {
  const tab = isPublicCommunityHome(page.url) ? projectPublicTab(page) : sanitizeTab(page);
  return tab && !tab.privacyRestricted ? { ...page, url: tab.url, title: tab.title } : null;
}

function clean(target: LayerTarget | null | undefined): LayerTarget | null {
  if (typeof target !== 'object' || target === null) return null;
  if (target.type === 'page') {
    const page = cleanPage<Partial<LayerPage>>(target.page ?? {});
    return page && { ...target, page };
  }
  if (!target.url) return target;
  const page = cleanPage(target);
  return page && { ...target, url: page.url };
}

/** What may stand as a tab, and the tab's key. */
function tabFor(wanted: LayerTarget): { readonly target: LayerTarget; readonly own: string } {
  const target = clean(wanted);
  const own = key(target);
  if (!target || !own) throw new UserError('Ungültiger Second Layer.');
  return { target, own };
}

function pinned(target: LayerTarget): LayerTarget {
  const { automaticFollow: _, ...rest } = target;
  return rest;
}

export function restore(workspace: WorkspaceRecord): LayerTarget[] {
  const storedTabs = Array.isArray(workspace.layerTabs) ? workspace.layerTabs : [workspace.layerTarget];
  if (workspace.lastLayerTarget !== undefined) workspace.lastLayerTarget = clean(workspace.lastLayerTarget);
  workspace.layerTarget = clean(workspace.layerTarget);

  const keys = new Set<string>();
  let following = false;
  let tabs: LayerTarget[] = [];
  for (const tab of storedTabs.map(clean)) {
    const tabKey = key(tab);
    if (!tab || !tabKey || keys.has(tabKey) || (tab.automaticFollow && following)) continue;
    keys.add(tabKey);
    following ||= tab.automaticFollow === true;
    tabs.push(tab);
  }
  const active = workspace.layerTarget;
  const activeKey = key(active);
  if (active && !activeKey) workspace.layerTarget = tabs[0] ?? null;
  else if (active && activeKey && !keys.has(activeKey)) {
    if (active.automaticFollow) tabs = tabs.filter((tab) => !tab.automaticFollow);
    tabs.push(active);
  }
  workspace.layerTabs = tabs;
  return tabs;
}

export function open(workspace: WorkspaceRecord, wanted: LayerTarget): string {
  const tabs = restore(workspace);
  const { target, own } = tabFor(wanted);
  const tab = pinned(target);
  const place = tabs.findIndex((each) => key(each) === own);
  if (place < 0) tabs.push(tab);
  else tabs[place] = tab;
  workspace.layerTarget = tab;
  return own;
}

/** The page was confirmed, perhaps at another address: its open tab changes in place. */
export function openVerified(workspace: WorkspaceRecord, askedFor: LayerTarget, wanted: LayerTarget): string {
  const previous = key(clean(askedFor));
  const { target, own } = tabFor(wanted);
  const tabs = restore(workspace);
  const place = tabs.findIndex((each) => key(each) === previous);
  if (askedFor.type !== 'page' || target.type !== 'page' || !previous || previous === own || place < 0) {
    return open(workspace, target);
  }
  tabs.splice(place, 1);
  const tab = pinned(target);
  const existing = tabs.findIndex((each) => key(each) === own);
  if (existing < 0) tabs.splice(place, 0, tab);
  else tabs[existing] = tab;
  workspace.layerTarget = tab;
  return own;
}

/** Opens a layer that comes too late to take the place of what is shown by now. */
export function openBehind(workspace: WorkspaceRecord, wanted: LayerTarget): void {
  const shown = workspace.layerTarget;
  open(workspace, wanted);
  if (restore(workspace).some((tab) => key(tab) === key(shown))) workspace.layerTarget = shown;
}

export function follow(workspace: WorkspaceRecord, wanted: LayerTarget): string {
  const tabs = restore(workspace);
  const { target, own } = tabFor(wanted);
  const remaining = tabs.filter((tab) => !tab.automaticFollow || key(tab) === own);
  let tab = remaining.find((each) => key(each) === own);
  if (!tab) {
    tab = { ...target, automaticFollow: true };
    remaining.push(tab);
  }
  workspace.layerTabs = remaining;
  workspace.layerTarget = tab;
  return own;
}

export function close(workspace: WorkspaceRecord, which: string | undefined = key(workspace.layerTarget)): boolean {
  const tabs = restore(workspace);
  const place = tabs.findIndex((tab) => key(tab) === which);
  if (place < 0) return false;
  const wasActive = key(workspace.layerTarget) === which;
  tabs.splice(place, 1);
  if (wasActive) workspace.layerTarget = tabs[place] ?? tabs.at(-1) ?? null;
  return true;
}

/** What a list calls a target, before its layer has told more. */
export const nameOf = ({ page, title, url }: LayerTarget): { readonly title: string; readonly url: string } => ({
  title: page?.title || title || 'Second Layer',
  url: page?.url ?? url ?? '',
});

/**
 * The page behind a chat. Addresses that differ in their query share one, but no Second Layer, and mostly there is
 * nothing at the chat's own address: the target's page counts, or any.
 */
export function pageBehind(room: ChatRoom, target: LayerTarget | null | undefined): Pick<LayerPage, 'url' | 'title'> {
  const isThere = canonicalize(addressOf(target)) === room.url;
  const { url, title } = target && isThere ? nameOf(target) : (room.layerPages[0] ?? room);
  return { url, title };
}

export function list(workspace: WorkspaceRecord): OpenLayer[] {
  const tabs = restore(workspace);
  const active = key(workspace.layerTarget);
  return tabs.map((tab) => {
    const tabKey = key(tab) ?? '';
    return { key: tabKey, ...nameOf(tab), active: tabKey === active };
  });
}
