// Where the website stands in the window, beside or behind our own panes.
import type { Rect } from '../../../platform/shell/shell.ts';
import { isRecord } from '../../shared/is-record.ts';
import type { SiteCover, SiteLayout } from '../../shared/website/site-view.ts';

const MAX_COORDINATE = 32_768;
const COVERS: readonly unknown[] = ['none', 'left', 'right', 'both'] satisfies SiteCover[];

export const NO_PLACE: SiteLayout = {
  bounds: { x: 0, y: 0, width: 0, height: 0 },
  cover: 'both',
  splitRatio: 0.5,
  splitGap: 0,
  pageZoom: 1,
  occluded: false,
};

const within = (value: unknown, least: number, most: number) =>
  typeof value === 'number' && value >= least && value <= most;
const SIDES = ['x', 'y', 'width', 'height'] as const;

const FIELDS: { readonly [Name in keyof SiteLayout]: (value: unknown) => boolean } = {
  bounds: (value) => isRecord(value) && SIDES.every((side) => within(value[side], 0, MAX_COORDINATE)),
  cover: (value) => COVERS.includes(value),
  splitRatio: (value) => within(value, 0.1, 0.9),
  splitGap: (value) => within(value, 0, 32),
  pageZoom: (value) => within(value, 0.25, 5),
  occluded: (value) => typeof value === 'boolean',
};

/** What a command says of the layout. Nothing when any of it is out of its bounds: then none of it counts. */
export function layoutIn(command: Readonly<Record<string, unknown>>): Partial<SiteLayout> | undefined {
  const given = Object.entries(FIELDS).filter(([name]) => command[name] !== undefined);
  if (!given.every(([name, fits]) => fits(command[name]))) return undefined;
  return structuredClone(Object.fromEntries(given.map(([name]) => [name, command[name]])));
}

export interface Clipped {
  /** The place in the window where the website is seen. */
  readonly container: Rect;
  /** The page's place in the container. */
  readonly page: Rect;
  readonly visible: boolean;
}

export function clippedLayout(
  bounds: Rect,
  content: { readonly width: number; readonly height: number },
  cover: SiteCover,
  zoom: number,
  splitRatio: number,
  splitGap: number,
): Clipped {
  const line = bounds.width * splitRatio;
  const from = cover === 'left' ? line + splitGap / 2 : 0;
  const to = cover === 'right' ? line - splitGap / 2 : cover === 'both' ? 0 : bounds.width;
  const edge = (value: number, most: number) => Math.round(Math.min(Math.max(value * zoom, 0), most));
  const [x, right] = [edge(bounds.x + from, content.width), edge(bounds.x + to, content.width)];
  const [y, bottom] = [edge(bounds.y, content.height), edge(bounds.y + bounds.height, content.height)];
  const size = { width: Math.max(0, right - x), height: bottom - y };
  return { container: { x, y, ...size }, page: { x: 0, y: 0, ...size }, visible: size.width > 0 && size.height > 0 };
}
