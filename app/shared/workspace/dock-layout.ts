// The rules of the dock: two positions, each with at most one pane, each kind of pane at most once. The functions
// change the record that they are given; saving and pushing is their caller's.

import { UserError } from '../user-error.ts';
import type { PaneKind, WorkspaceRecord } from './workspace.ts';

export type Slot = PaneKind | null;
export type Slots = [left: Slot, right: Slot];
export type Position = 'auto' | 'full' | 'left' | 'right';

export const kinds: ReadonlySet<PaneKind> = new Set<PaneKind>(['website', 'websites', 'layer', 'inbox']);

export const isKind = (value: unknown): value is PaneKind => kinds.has(value as PaneKind);

export function slots(workspace: WorkspaceRecord): Slots {
  const stored: readonly unknown[] = Array.isArray(workspace.slots) ? workspace.slots : olderSlots(workspace);
  const left = isKind(stored[0]) ? stored[0] : null;
  const right = isKind(stored[1]) && stored[1] !== left ? stored[1] : null;
  workspace.slots = [left, right];
  return workspace.slots;
}

/** Records saved before the dock had positions told them in other words. */
function olderSlots(workspace: WorkspaceRecord): readonly unknown[] {
  if (workspace.privateMode === 'only') return ['inbox', null];
  const left = workspace.primary === 'messages' ? 'inbox' : workspace.primary;
  const talking = Boolean(workspace.conversation) || workspace.globalOpen === true;
  return [left, workspace.privateMode === 'split' && talking ? 'inbox' : null];
}

export function sync(workspace: WorkspaceRecord): Slots {
  const [left, right] = slots(workspace);
  if (left && right) workspace.split = true;
  const first = left ?? right;
  workspace.primary = first === 'inbox' ? 'messages' : (first ?? 'none');
  if (left !== 'inbox' && right !== 'inbox') workspace.privateMode = 'hidden';
  else workspace.privateMode = left && right ? 'split' : 'only';
  return [left, right];
}

/** Whether a pane stands in a window of its own. */
const isDetached = ({ detached }: WorkspaceRecord, kind: PaneKind) =>
  (kind === 'websites' || kind === 'inbox') && detached?.[kind] === true;

/** Whether a pane stands in the dock, or in a window of its own. */
export const isPlaced = (workspace: WorkspaceRecord, kind: PaneKind): boolean =>
  slots(workspace).includes(kind) || isDetached(workspace, kind);

export function place(workspace: WorkspaceRecord, kind: PaneKind, position: Position = 'auto'): Slots {
  const dock = slots(workspace);
  if (!isKind(kind)) return dock;
  const oldSlot = dock.indexOf(kind);
  // The pane stays where it is, also in a window of its own.
  const elsewhere = isDetached(workspace, kind);
  if (position === 'auto' && (oldSlot >= 0 || elsewhere)) return sync(workspace);
  if (oldSlot >= 0) dock[oldSlot] = null;
  if (position === 'full') {
    workspace.slots = [kind, null];
    workspace.split = false;
    return sync(workspace);
  }
  let target = position === 'left' ? 0 : 1;
  if (position === 'auto') target = dock[0] === null ? 0 : 1;
  else workspace.split = true;
  // Changing sides is an exchange: it never loses the other pane.
  const occupant = dock[target] ?? null;
  if (oldSlot >= 0 && oldSlot !== target) dock[oldSlot] = occupant;
  dock[target] = kind;
  return sync(workspace);
}

/** Whether a pane could come by itself: it stands there already, or a place is free. */
export function hasRoom(workspace: WorkspaceRecord, kind: PaneKind): boolean {
  return isPlaced(workspace, kind) || slots(workspace).includes(null);
}

/**
 * Whether a pane may come that nobody asked for: somebody who gave one pane the whole dock doesn't want it halved by
 * what comes. And where no pane stands, an open website shows.
 */
export function mayComeByItself(workspace: WorkspaceRecord, kind: PaneKind, isWebsiteOpen: boolean): boolean {
  const fillsAll = workspace.split === false && slots(workspace)[0] !== null;
  return isPlaced(workspace, kind) || (hasRoom(workspace, kind) && !fillsAll && !isWebsiteOpen);
}

export function remove(workspace: WorkspaceRecord, kind: PaneKind): Slots {
  const [left, right] = slots(workspace);
  if (left && right) workspace.split = true;
  workspace.slots = [left === kind ? null : left, right === kind ? null : right];
  return sync(workspace);
}

export interface PagePanes {
  readonly layer?: boolean;
  readonly chat?: boolean;
  readonly fromSidebar?: boolean;
  /** This pane makes way: in a low window, the other place is out of sight, and nobody would see what keeps it. */
  readonly givesWay?: PaneKind | undefined;
}

/** Where a page's panes would go. The record itself stays as it is. */
export function pagePaneSlots(
  workspace: WorkspaceRecord,
  { layer = false, chat = false, fromSidebar = false, givesWay }: PagePanes = {},
): Slots {
  const plan: Slots = [...slots({ ...workspace })];
  const wanted: PaneKind[] = [];
  if (layer) wanted.push('layer');
  if (chat) wanted.push('websites');
  for (const kind of wanted) {
    if (plan.includes(kind)) continue;
    const free: Slot[] = [null, 'website'];
    if (fromSidebar) free.push('inbox');
    if (givesWay) free.push(givesWay);
    const position = free.map((slot) => plan.indexOf(slot)).find((index) => index >= 0);
    if (position === undefined) {
      throw new UserError('Beide Ansichtsbereiche sind belegt. Bitte zuerst eine andere Ansicht schließen.');
    }
    plan[position] = kind;
  }
  return plan;
}
