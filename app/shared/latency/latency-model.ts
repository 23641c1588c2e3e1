// What a chart of response times shows, in the coordinates of its drawing.
import { normalize, type Sample, type Series, SPAN } from './latency-history.ts';

export const WIDTH = 400;
export const HEIGHT = 84;
/** The plot's right end, its foot and its height. */
export const RIGHT = 396;
export const FOOT = 76;
const TALL = 70;

/** A longer silence breaks the line: nobody measured there. */
const LONGEST_GAP = 150;

const QUALITIES = [
  { quality: 'fast', from: 0, to: 300 },
  { quality: 'medium', from: 300, to: 1000 },
  { quality: 'slow', from: 1000, to: Number.POSITIVE_INFINITY },
] as const;

export interface PlottedPoint {
  readonly x: number;
  readonly y: number;
  readonly at: number;
  readonly ms: number;
}

export interface Band {
  readonly quality: 'fast' | 'medium' | 'slow';
  readonly y: number;
  readonly height: number;
}

export interface LatencyModel {
  readonly from: number;
  readonly to: number;
  readonly max: number;
  readonly ticks: readonly number[];
  readonly bands: readonly Band[];
  readonly segments: readonly (readonly PlottedPoint[])[];
  readonly latest: Sample | null;
  /** How many samples lie in the window, failed ones too. */
  readonly points: number;
}

export const heightOf = (ms: number, max: number): number => FOOT - (ms / max) * TALL;

export function model(series: Series, now: number): LatencyModel {
  const samples = normalize(series.points, now);
  const from = now - SPAN;
  const max = samples.reduce((most, { ms }) => Math.max(most, ms ?? 0), 1);

  const segments: PlottedPoint[][] = [[]];
  let previous = 0;
  for (const { at, ms } of samples) {
    if (ms === null || at - previous > LONGEST_GAP) segments.push([]);
    if (ms !== null) segments.at(-1)?.push({ x: ((at - from) / SPAN) * RIGHT, y: heightOf(ms, max), at, ms });
    previous = at;
  }

  return {
    from,
    to: now,
    max,
    ticks: [0, max / 4, max / 2, (3 * max) / 4, max],
    bands: QUALITIES.filter((band) => band.from < max).map((band) => {
      const to = Math.min(band.to, max);
      return { quality: band.quality, y: heightOf(to, max), height: ((to - band.from) / max) * TALL };
    }),
    segments: segments.filter(({ length }) => length > 0),
    latest: samples.findLast(({ ms }) => ms !== null) ?? null,
    points: samples.length,
  };
}
