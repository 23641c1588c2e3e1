// How large the window's four outer panes are, and which of them are hidden.
// Stored sizes stay as the user left them: only what is shown gives way to a small window.
import { fieldsOf, isRecord, recordIn } from '../is-record.ts';

export const PANES = ['left', 'right', 'top', 'bottom'] as const;
export type Pane = (typeof PANES)[number];
export type Sizes = Record<Pane, number>;

const PREFERENCE = 'tivora-frame-v1';
const COMPACT = 900;
const DEFAULTS: Readonly<Sizes> = { left: 220, right: 280, top: 68, bottom: 157 };
/** The dashboard's earlier default height, and the revision that ended it. */
const EARLIER_BOTTOM = 180;
const SPACING = 1;

export interface Viewport {
  readonly width: number;
  readonly height: number;
}

const within = (value: number, least: number, most: number) => Math.max(least, Math.min(most, value));

const LIMITS: Readonly<Record<Pane, (view: Viewport) => [least: number, most: number]>> = {
  left: ({ width }) => [180, Math.min(460, width * 0.38)],
  right: ({ width }) => [180, Math.min(460, width * 0.38)],
  top: ({ height }) => [60, Math.min(150, height * 0.2)],
  bottom: ({ height }) => [130, Math.min(360, height * 0.38)],
};

export const isSide = (pane: Pane): boolean => pane === 'left' || pane === 'right';

export interface FrameStore {
  getItem(key: string): string | null;
  setItem(key: string, value: string): Promise<unknown>;
}

export interface FrameLayout {
  readonly compact: boolean;
  /** The side pane that lies over a compact window. */
  readonly drawer: Pane | undefined;
  /** The pane's size as it fits into the window of this moment. */
  size(pane: Pane): number;
  isHidden(pane: Pane): boolean;
  /** What the user sees: in a compact window a side pane only as the open drawer. */
  isShown(pane: Pane): boolean;
  resize(pane: Pane, size: number | 'default'): void;
  setShown(pane: Pane, shown: boolean): void;
  closeDrawer(): void;
  /** Shows a pane without storing it. Returns the undo. */
  preview(pane: string): () => void;
  /** Makes everything as it was at the first start. */
  reset(): void;
  store(): void;
}

export function createFrameLayout(preferences: FrameStore, view: () => Viewport): FrameLayout {
  const readPreference = () => recordIn(preferences.getItem(PREFERENCE) ?? '') ?? {};
  const storedLayout = readPreference();
  const storedSizes = fieldsOf(storedLayout.sizes);
  const storedHidden = fieldsOf(storedLayout.hidden);
  const revision = Number.isFinite(storedLayout.communitySpacingRevision)
    ? Number(storedLayout.communitySpacingRevision)
    : 0;
  const each = <Value>(make: (pane: Pane) => Value) =>
    Object.fromEntries(PANES.map((pane) => [pane, make(pane)])) as Record<Pane, Value>;

  const sizes: Sizes = each((pane) =>
    Number.isFinite(storedSizes[pane]) ? Number(storedSizes[pane]) : DEFAULTS[pane],
  );
  let hidden = each((pane) => storedHidden[pane] === true);
  let drawer: Pane | undefined;
  /** Every window has a layout, and all of them are stored as one: each writes only what was changed in it. */
  const changedPanes = { sizes: new Set<Pane>(), hidden: new Set<Pane>() };

  const isCompact = () => view().width < COMPACT;
  const fit = (pane: Pane, size: number) => within(size, ...LIMITS[pane](view()));

  const layout: FrameLayout = {
    get compact() {
      return isCompact();
    },
    get drawer() {
      // Leaving the compact width closes the drawer for good.
      if (!isCompact()) drawer = undefined;
      return drawer;
    },
    size: (pane) => Math.round(fit(pane, sizes[pane])),
    isHidden: (pane) => hidden[pane],
    isShown: (pane) => !hidden[pane] && (!isCompact() || !isSide(pane) || drawer === pane),
    resize(pane, size) {
      changedPanes.sizes.add(pane);
      sizes[pane] = size === 'default' ? DEFAULTS[pane] : fit(pane, size);
    },
    setShown(pane, shown) {
      changedPanes.hidden.add(pane);
      hidden[pane] = !shown;
      if (isCompact() && isSide(pane)) drawer = shown ? pane : undefined;
      layout.store();
    },
    closeDrawer() {
      drawer = undefined;
    },
    preview(name) {
      const pane = PANES.find((known) => known === name);
      if (!pane) return () => {};
      const before = { hidden, drawer };
      hidden = { ...hidden, [pane]: false };
      if (isCompact() && isSide(pane)) drawer = pane;
      let undone = false;
      return () => {
        if (!undone) ({ hidden, drawer } = before);
        undone = true;
      };
    },
    reset() {
      changedPanes.sizes = changedPanes.hidden = new Set(PANES);
      Object.assign(sizes, DEFAULTS);
      hidden = each(() => false);
      drawer = undefined;
      layout.store();
    },
    store() {
      const storedNow = readPreference();
      const joined = (part: 'sizes' | 'hidden', all: Readonly<Record<Pane, unknown>>) => ({
        ...(isRecord(storedNow[part]) ? storedNow[part] : {}),
        ...Object.fromEntries(Array.from(changedPanes[part], (pane) => [pane, all[pane]])),
      });
      const value = {
        ...storedNow,
        sizes: joined('sizes', sizes),
        hidden: joined('hidden', hidden),
        communitySpacingRevision: Math.max(SPACING, revision),
      };
      // The window looks right already; the next change tries again.
      void preferences.setItem(PREFERENCE, JSON.stringify(value)).catch(() => {});
    },
  };

  if (sizes.bottom === EARLIER_BOTTOM && revision < SPACING) {
    layout.resize('bottom', 'default');
    layout.store();
  }
  return layout;
}
