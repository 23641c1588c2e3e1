// What a probe of one of our services says. Only a fresh one with a confirmed outcome is "ok" or "critical": an old or
// missing measurement, a sign-in that the probe needs, a time-out or a limit is no proof of an outage.
import { fieldsOf } from '../is-record.ts';
import { FRESH_FOR, isFresh, secondsOf } from './formats.ts';
import { present } from './present.ts';
import type { Health } from './shell-actions.ts';

type Fields = Readonly<Record<string, unknown>>;

/** What the server's monitor reports. Nothing of it is trusted to have its shape. */
export interface MonitorReport {
  readonly services?: unknown;
  readonly monitor?: unknown;
  readonly checkedAt?: unknown;
  readonly monitorFresh?: unknown;
  readonly serverTime?: unknown;
  readonly databaseMs?: unknown;
  readonly incidentDetails?: unknown;
  readonly issueDetails?: unknown;
  readonly issues?: unknown;
}

export interface ServiceState {
  readonly health: Health;
  readonly label?: string;
  readonly summary: string;
  readonly cause: string;
  readonly next: string;
  readonly checkedAt: number | null;
  readonly fresh: boolean;
  /** The status of the HTTP answer. */
  readonly status: number | null;
  readonly ms: number | null;
  readonly curlError?: number | null;
}

export const SERVICE_NAMES: Readonly<Record<string, string>> = {
  'tivora-home': 'Tivora-Webseite',
  'tivora-chat': 'Chat-Server',
  'tivora-accounts': 'Konto-Service',
  'tivora-layer': 'Second Layer',
  wordpress: 'Ostrilo Quellmark',
};

const LABELS: Readonly<Record<Health, string>> = {
  ok: 'Frische Prüfung erfolgreich',
  attention: 'Aufmerksamkeit · Messung prüfen',
  critical: 'Frische Dienstprobe fehlgeschlagen',
};

const TEXT_LENGTH = 4000;
const SLOW_MS = 3000;
const SLOW_DATABASE_MS = 200;
const TIMED_OUT = 28;

export const textOf = (value: unknown): string => (typeof value === 'string' ? value.slice(0, TEXT_LENGTH) : '');
const amountOf = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : null);
const numberOf = (value: unknown) => Number(typeof value === 'symbol' ? 0 : value) || null;

/** Each service with its probe, in the order reported. */
export const probesOf = ({ services }: MonitorReport): (readonly [key: string, probe: Fields])[] =>
  Object.entries(fieldsOf(services)).map(([key, probe]) => [key, fieldsOf(probe)]);

export interface Age {
  readonly at: number | null;
  readonly fresh: boolean;
}

/** How old a probe or a finding is. The first time that stands there counts, readable or not. */
export function age(report: MonitorReport, item: unknown, now: number = present()): Age {
  const monitor = fieldsOf(report.monitor);
  const { checkedAt, probedAt, at: itsOwn, fresh } = fieldsOf(item);
  const at = secondsOf(checkedAt ?? probedAt ?? itsOwn ?? monitor.checkedAt ?? report.checkedAt);
  const within = numberOf(monitor.staleAfterSeconds) ?? FRESH_FOR;
  const confirmed = fresh !== false && monitor.fresh !== false && report.monitorFresh !== false;
  return { at, fresh: confirmed && isFresh(at, now, within) };
}

interface Verdict {
  readonly health?: Health;
  readonly summary: string;
  readonly cause: string;
  readonly next?: string;
}

const UNCONFIRMED = 'Aktuellen Monitorstand abrufen und Messzeit prüfen.';

/** The first verdict that fits decides. */
function verdictOf(probe: Fields, { at, fresh }: Age, slowMs: number): Verdict {
  const status = numberOf(probe.httpStatus ?? probe.status);
  const ms = amountOf(probe.ms);
  const kind = textOf(probe.errorKind).toLowerCase();
  const words = `${kind} ${textOf(probe.message ?? probe.error).toLowerCase()}`;
  const outcome = probe.reachable ?? probe.ok;

  if (!fresh) {
    return at
      ? {
          summary: 'Monitorstand ist veraltet',
          cause:
            'Die letzte Dienstmessung überschreitet den gültigen Monitorzeitraum oder liegt unplausibel in der Zukunft.',
        }
      : { summary: 'Messzeit nicht bestätigt', cause: 'Der Dienststatus enthält keine bestätigte Messzeit.' };
  }
  if (outcome === true && (probe.state === 'slow' || (ms !== null && ms > slowMs))) {
    return {
      summary: 'Langsame Dienstprobe',
      cause: `Die erfolgreiche Probe überschreitet den eingestellten Richtwert von ${slowMs.toLocaleString('de-DE')} ms; dies ist kein Ausfallnachweis.`,
      next: 'Zeitverlauf vergleichen und eine weitere Messung abwarten.',
    };
  }
  if (outcome === true) {
    return {
      health: 'ok',
      summary: 'Erfolgreiche Dienstprobe',
      cause: 'Der Monitor hat den erwarteten Status bestätigt.',
      next: 'Bei Bedarf den neuesten Monitorstand abrufen.',
    };
  }
  if ([401, 403, 405, 428].includes(status ?? 0) || /auth|permission|login|forbidden/.test(kind)) {
    return {
      summary: 'Anmeldung oder Probe prüfen',
      cause:
        'Die Probe meldet eine Zugangs- oder Methodenanforderung. Daraus folgt kein Nachweis, dass der Server ausgefallen ist.',
      next: 'Erwarteten HTTP-Status der Probe und Berechtigung prüfen; gegebenenfalls den Control Room erneut authentifizieren.',
    };
  }
  if (probe.curlError === TIMED_OUT || status === 408 || /timeout|abort|cancel|timed.out/.test(words)) {
    return {
      summary: 'Probe nicht rechtzeitig bestätigt',
      cause:
        'Die Probe wurde zeitlich begrenzt oder unterbrochen. Eine ausbleibende Antwort bestätigt keinen vollständigen Serverausfall.',
      next: 'Erneut prüfen und Dienstprobe mit Netzwerkweg sowie vorherigen Messungen vergleichen.',
    };
  }
  if (status === 429 || /rate.limit/.test(kind)) {
    return {
      summary: 'Anfragelimit der Probe',
      cause: 'Die Probe wurde begrenzt; der Dienst ist damit nicht als ausgefallen bestätigt.',
      next: 'Begrenzung abwarten und anschließend erneut prüfen.',
    };
  }
  const isServerError = (status ?? 0) >= 500;
  const isConfirmed =
    probe.confirmedFailure === true ||
    probe.health === 'critical' ||
    (probe.severity === 'critical' && probe.state === 'error');
  if (outcome === false && (isServerError || isConfirmed)) {
    return {
      health: 'critical',
      summary: 'Dienstprobe fehlgeschlagen',
      cause: isServerError
        ? `Der konkrete Dienst antwortete mit HTTP ${status}. Andere Dienste können weiterhin erreichbar sein.`
        : 'Ein aktueller Prüfnachweis bestätigt einen Fehler dieses konkreten Diensts.',
      next: 'Betroffenen Dienst, Protokoll und gemeldete Entstörungsaktion prüfen; aktuelle Probe erneut abrufen.',
    };
  }
  if (outcome === false) {
    return {
      summary: 'Verbindung nicht bestätigt',
      cause:
        'Der Monitor konnte diese Verbindung nicht bestätigen. Netzwerk- oder Transportfehler allein belegen keinen Gesamtausfall.',
      next: 'Transportbefund und Messzeit ansehen und erneut prüfen.',
    };
  }
  return {
    summary: 'Kein aktueller Prüfnachweis',
    cause: 'Für diesen Dienst liegt noch keine frische bestätigte Messung vor.',
  };
}

export function serviceState(given: unknown, report: MonitorReport, now: number = present()): ServiceState {
  const probe = fieldsOf(given);
  const itsAge = age(report, probe, now);
  const slowMs = numberOf(fieldsOf(report.monitor).slowMs) ?? SLOW_MS;
  const { health = 'attention', summary, cause, next = UNCONFIRMED } = verdictOf(probe, itsAge, slowMs);
  // What an old probe found says nothing about now.
  const message = itsAge.fresh ? textOf(probe.message ?? probe.error) : '';
  const action = itsAge.fresh ? textOf(probe.action) : '';
  return {
    health,
    label: LABELS[health],
    summary,
    cause: message ? `${cause} Gemeldeter Befund: ${message}` : cause,
    next: action || next,
    checkedAt: itsAge.at,
    fresh: itsAge.fresh,
    status: numberOf(probe.httpStatus ?? probe.status),
    ms: amountOf(probe.ms),
    curlError: numberOf(probe.curlError),
  };
}

/** The database's own probe decides; otherwise how long the queries for this report took. */
export function databaseState(report: MonitorReport, now: number = present()): ServiceState {
  const { database } = fieldsOf(report.services);
  if (database !== undefined && database !== null) return serviceState(database, report, now);
  const at = secondsOf(report.serverTime);
  const ms = amountOf(report.databaseMs);
  if (ms === null || !isFresh(at, now)) {
    return {
      health: 'attention',
      summary: 'Datenbankmessung nicht bestätigt',
      cause: 'Keine aktuelle Dauer der lokalen Datenbankabfrage gemeldet.',
      next: 'Verwaltungsdaten erneut abrufen.',
      checkedAt: at,
      fresh: false,
      status: null,
      ms: null,
    };
  }
  const slow = ms > SLOW_DATABASE_MS;
  return {
    health: slow ? 'attention' : 'ok',
    summary: slow ? 'Datenbankabfrage benötigt Aufmerksamkeit' : 'Lokale Datenbankabfrage bestätigt',
    cause: `Die Verwaltungsabfragen dieses Abrufs benötigten ${ms} ms. Medienzugriff wird durch diese Messung nicht separat geprüft.`,
    next: slow ? 'Zeitverlauf und Datenbanksperren prüfen.' : 'Bei Bedarf aktuelle Verwaltungsdaten abrufen.',
    checkedAt: at,
    fresh: true,
    status: null,
    ms,
  };
}
