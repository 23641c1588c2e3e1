// The response times of the last six hours, kept small enough to be stored and drawn again and again.
import { isRecord } from '../is-record.ts';

export interface Sample {
  /** Seconds since 1970. */
  readonly at: number;
  /** Null when the measurement failed. */
  readonly ms: number | null;
}

export interface Series {
  readonly points: readonly Sample[];
}

/** The part of a page's storage that a history needs. */
export interface TextStore {
  getItem(key: string): string | null;
  setItem(key: string, value: string): void;
}

/** Six hours, in seconds. */
export const SPAN = 21_600;
const BUCKET = 5;
const SAVE_EVERY = 30;
const MOST_STORED = 10_000;
const CAPACITY = 2 * (SPAN / BUCKET + 1);

const isSample = (value: unknown): value is Sample =>
  isRecord(value) &&
  Number.isFinite(value.at) &&
  (value.ms === null || (Number.isFinite(value.ms) && Number(value.ms) >= 0));

/** The samples within the window, each moment once, in the order of time. */
export function normalize(samples: readonly unknown[], now: number): Sample[] {
  const byTime = new Map<number, Sample>();
  for (const sample of samples) {
    if (isSample(sample) && sample.at >= now - SPAN && sample.at <= now) byTime.set(sample.at, sample);
  }
  return [...byTime.values()].sort((one, other) => one.at - other.at);
}

/** Two samples tell enough of five seconds: the slowest, so that no spike is lost, and the last. */
function thin(samples: readonly Sample[]): Sample[] {
  const buckets = new Map<number, { peak: Sample; last: Sample }>();
  for (const sample of samples) {
    const key = Math.floor(sample.at / BUCKET);
    const bucket = buckets.get(key);
    const peak = bucket && (sample.ms ?? -1) <= (bucket.peak.ms ?? -1) ? bucket.peak : sample;
    buckets.set(key, { peak, last: sample });
  }
  return [...buckets.values()].flatMap(({ peak, last }) => (peak === last ? [last] : [peak, last])).slice(-CAPACITY);
}

function readStored(store: TextStore, key: string): unknown[] {
  try {
    const list: unknown = JSON.parse(store.getItem(key) ?? '[]');
    return Array.isArray(list) && list.length <= MOST_STORED ? list : [];
  } catch {
    return [];
  }
}

export function history(store: TextStore, key: string, now: () => number = () => Date.now() / 1000) {
  let points = normalize(readStored(store, key), now());
  let savedAt = Number.NEGATIVE_INFINITY;

  function flush(): void {
    try {
      store.setItem(key, JSON.stringify(points));
    } catch {
      // A full store costs the history of an earlier visit, nothing else.
    }
  }

  return {
    add(at: number, ms: number | null): Series {
      points = thin(normalize([...points, { at, ms }], at));
      if (at - savedAt >= SAVE_EVERY) {
        savedAt = at;
        flush();
      }
      return { points: [...points] };
    },
    flush,
  };
}
