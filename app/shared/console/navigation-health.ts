// How each page of the console is, as its entry in the navigation shows it. Several sources tell: what the page itself
// draws, what went wrong on it, the server. What nobody has confirmed for three minutes says nothing any more. What asks
// for attention is counted by the server, where it does so: a page looks the same before and after somebody opens it.
import { isFresh, secondsOf } from './formats.ts';
import { present } from './present.ts';
import type { Health } from './shell-actions.ts';

export type ShownHealth = Health | 'unknown';
/** `operation`: something that the reader did there failed. */
export type HealthSource = 'view' | 'operation' | 'storage' | 'summary';

/** What areas and the server report of a page; whatever doesn't fit counts as unknown. */
export interface HealthSample {
  readonly health?: unknown;
  readonly checkedAt?: unknown;
  readonly at?: unknown;
  readonly recordedAt?: unknown;
  readonly message?: unknown;
}

export interface PageHealthReading {
  readonly health: ShownHealth;
  readonly message: string;
  readonly checkedAt: number | null;
  readonly recordedAt?: number;
  readonly fresh: boolean;
}

interface Sample {
  readonly page: string;
  readonly source: HealthSource;
  readonly health: ShownHealth;
  readonly at: number | null;
  readonly recordedAt: number | null;
  readonly message: string;
}

export interface NavigationHealth {
  record(page: string, sample: unknown, source?: HealthSource): void;
  read(page: string): PageHealthReading;
  /** The server's own view of all pages. */
  summary(reply: { readonly pages?: unknown }): void;
  /** Names the pages that count. All others are forgotten, and take nothing more. */
  allowed(pages: readonly string[]): void;
  clear(): void;
}

const MESSAGE_LENGTH = 300;

const LEVELS: readonly ShownHealth[] = ['unknown', 'ok', 'attention', 'critical'];
const rank = (health: ShownHealth) => LEVELS.indexOf(health);

const TEXTS: Readonly<Record<ShownHealth, string>> = {
  ok: 'Aktueller Prüfstand bestätigt',
  attention: 'Bereich benötigt Aufmerksamkeit',
  critical: 'Bestätigter Fehler in diesem Bereich',
  unknown: 'Für diesen Bereich ist kein aktueller Prüfstand bestätigt.',
};
const EXPIRED = 'Letzter Prüfstand nicht mehr aktuell bestätigt; kein aktueller Fehlernachweis.';

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null;

const readingOf = ({ health, message, at, recordedAt }: Sample, fresh: boolean): PageHealthReading => ({
  health,
  message,
  checkedAt: at,
  ...(recordedAt !== null && { recordedAt }),
  fresh,
});

/** The clock gives seconds. */
export function navigationHealth(
  allowedPages: readonly string[] = [],
  clock: () => number = present,
): NavigationHealth {
  let allowed: ReadonlySet<string> = new Set(allowedPages);
  /** One sample for each source and page, in the order of their first arrival. */
  const samples = new Map<string, Sample>();

  function record(page: string, sample: unknown, source: HealthSource = 'view'): void {
    if (!allowed.has(page)) return;
    const { health, checkedAt, at, recordedAt, message }: HealthSample = isObject(sample) ? sample : {};
    samples.set(`${source} ${page}`, {
      page,
      source,
      health: LEVELS.find((level) => level === health) ?? 'unknown',
      at: secondsOf(checkedAt ?? at),
      recordedAt: secondsOf(recordedAt),
      message: typeof message === 'string' ? message.slice(0, MESSAGE_LENGTH) : '',
    });
  }

  return {
    record,
    read(page) {
      const now = clock();
      const pageSamples = [...samples.values()].filter((sample) => sample.page === page);
      const current = pageSamples.filter(({ at, health }) => isFresh(at, now) && health !== 'unknown');
      const isCounted = current.some(({ source }) => source === 'summary');
      const counts = current.filter(
        ({ source, health }) => !(isCounted && source === 'view' && health === 'attention'),
      );
      const [worst] = counts.sort((a, b) => rank(b.health) - rank(a.health) || (b.at ?? 0) - (a.at ?? 0));
      if (worst) return readingOf({ ...worst, message: worst.message || TEXTS[worst.health] }, true);
      const [last] = pageSamples.sort((a, b) => (b.at ?? -Infinity) - (a.at ?? -Infinity) || 0);
      if (!last) return { health: 'unknown', message: 'Noch kein Prüfstand gemeldet', checkedAt: null, fresh: false };
      const expired = last.at !== null && !isFresh(last.at, now);
      return readingOf(
        { ...last, health: 'unknown', message: expired ? EXPIRED : last.message || TEXTS.unknown },
        false,
      );
    },
    summary({ pages }) {
      for (const [page, sample] of Object.entries(isObject(pages) ? pages : {})) record(page, sample, 'summary');
    },
    allowed(pages) {
      allowed = new Set(pages);
      for (const [key, { page }] of samples) if (!allowed.has(page)) samples.delete(key);
    },
    clear: () => samples.clear(),
  };
}
