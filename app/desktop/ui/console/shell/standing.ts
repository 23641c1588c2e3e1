// How current the console is: the time of the last answer, and what the services' last measurement said.
import { dashboardStatus } from '../../../../shared/console/service-health.ts';
import type { Health, PageHealth } from '../../../../shared/console/shell-actions.ts';
import { fieldsOf, isRecord } from '../../../../shared/is-record.ts';

export interface Standing {
  readonly serverTime: unknown;
  /** Whether nothing current comes. */
  readonly stale: boolean;
  readonly freshness: { readonly text: string; readonly at?: number };
  readonly state: { readonly health?: Health; readonly text: string };
  /** Takes an answer. `pace` is the number of milliseconds between two, where the console itself sets it. */
  came(reply: unknown, pace: number | undefined): void;
  /** What the server says of the overview, for pages that measure nothing, and its time, for those that ask nothing. */
  told(overview: PageHealth | undefined, time: unknown): void;
  failed(): void;
}

export function createStanding(): Standing {
  let serverTime: unknown;
  let stale = false;
  let freshness: Standing['freshness'] = { text: '' };
  let measured: Standing['state'] = { text: 'Messwerte werden geladen' };
  let isMeasuring = false;
  const unconfirmed: Standing['state'] = { health: 'attention', text: 'Verwaltungsabruf nicht bestätigt' };
  return {
    get serverTime() {
      return serverTime;
    },
    get stale() {
      return stale;
    },
    get freshness() {
      return freshness;
    },
    get state() {
      return stale ? unconfirmed : measured;
    },
    came(reply, pace) {
      const fields = fieldsOf(reply);
      serverTime = fields.serverTime ?? serverTime;
      // Only answers with records of services measure anything: lists don't, not even those of other services.
      isMeasuring = isRecord(fields.services);
      if (isMeasuring) measured = dashboardStatus(fields);
      stale = false;
      const at = Date.now();
      const clock = new Date(at).toLocaleTimeString('de-DE');
      const seconds = pace && (pace / 1000).toLocaleString('de-DE');
      const text = seconds
        ? `Ansicht aktualisiert: ${clock} · automatisch alle ${seconds} s`
        : `Zuletzt aktualisiert: ${clock}`;
      freshness = { at, text };
    },
    told(overview, time) {
      serverTime = time ?? serverTime;
      if (overview && !isMeasuring) measured = { health: overview.health, text: overview.message ?? '' };
    },
    failed() {
      stale = true;
      freshness = { text: 'Abruf fehlgeschlagen · erneuter Versuch folgt' };
    },
  };
}
