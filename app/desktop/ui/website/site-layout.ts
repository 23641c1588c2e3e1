// How the website shares the middle with our panes.
import type { SiteCover } from '../../../shared/website/site-view.ts';
import type { Slots } from '../dock/dock-state.ts';

export interface SiteShare {
  /** Where panes lie over the website. */
  readonly cover: SiteCover;
  readonly split: boolean;
}

/** The slots hold the panes in sight. `split` is the dock's own wish. */
export function shareWithSite([left, right]: Slots, split: boolean): SiteShare {
  const panes = [left, right].filter((kind) => kind !== null && kind !== 'website');
  const chosen = left === 'website' || right === 'website';
  if (!panes.length) return { cover: 'none', split: false };
  if (panes.length > 1) return { cover: 'both', split };
  if (!chosen && !split) return { cover: 'both', split: false };
  return { cover: left === panes[0] ? 'left' : 'right', split: true };
}

/** The website lies above the sheet, and yet follows its round corners. */
export function roundCorners(stage: Element, cover: SiteCover): void {
  const inner = stage.getBoundingClientRect();
  const outer = (stage.closest('.sheet') ?? stage).getBoundingClientRect();
  const corner = (side: 'left' | 'right') =>
    cover !== side && Math.abs(inner[side] - outer[side]) < 1 ? 'var(--r-3)' : '0px';
  const [left, right] = [corner('left'), corner('right')];
  document.documentElement.style.setProperty('--view-corners', [left, right, right, left].join(' '));
}
