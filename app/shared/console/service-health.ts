// All services together: how they depend on each other, what is the matter, and one sentence about all of it.
import { fieldsOf, itemsOf } from '../is-record.ts';
import { ownOf } from '../word-for.ts';
import { secondsOf, toTheSecond } from './formats.ts';
import { present } from './present.ts';
import {
  age,
  databaseState,
  type MonitorReport,
  probesOf,
  SERVICE_NAMES,
  type ServiceState,
  serviceState,
  textOf,
} from './service-state.ts';
import type { Health } from './shell-actions.ts';

const LEVELS: readonly Health[] = ['ok', 'attention', 'critical'];

interface Standing {
  readonly health: Health;
  readonly summary: string;
}

/** The first of the worst level; while all is well, a sentence about all of them. */
export function worst<State extends Standing>(states: readonly State[]): State | Standing {
  const fine: State | Standing = { health: 'ok', summary: 'Frische Prüfungen erfolgreich' };
  return states.reduce(
    (pick, state) => (LEVELS.indexOf(state.health) > LEVELS.indexOf(pick.health) ? state : pick),
    fine,
  );
}

export interface ConnectedService extends ServiceState {
  readonly key: string;
  readonly name: string;
}

export interface ConnectionState extends Standing {
  readonly id: string;
  readonly title: string;
  readonly services: readonly ConnectedService[];
  /** For tooltips and screen readers. */
  readonly explanation: string;
}

const CONNECTIONS = [
  { id: 'clients-api', title: 'Clients → PHP-API', keys: ['tivora-layer'] },
  { id: 'websites-api', title: 'Webseiten → PHP-API', keys: ['tivora-home', 'wordpress', 'tivora-layer'] },
  { id: 'api-chat', title: 'API → Webseiten-Chats', keys: ['tivora-layer', 'tivora-chat'] },
  { id: 'api-community', title: 'API → Konten und Second Layer', keys: ['tivora-layer', 'tivora-accounts'] },
  { id: 'api-storage', title: 'API → SQLite und Medien', keys: ['database'] },
] as const;

const knownName = (key: string) => ownOf(SERVICE_NAMES, key);
const nameOf = (key: string, probe: unknown) => textOf(fieldsOf(probe).label) || knownName(key) || key;

export function connections(report: MonitorReport, now: number = present()): ConnectionState[] {
  const probes = fieldsOf(report.services);
  return CONNECTIONS.map(({ id, title, keys }) => {
    const services = keys.map(
      (key): ConnectedService =>
        key === 'database'
          ? { ...databaseState(report, now), key, name: 'Lokale Datenbank' }
          : { ...serviceState(probes[key], report, now), key, name: nameOf(key, probes[key]) },
    );
    const { health, summary } = worst(services);
    const told = services.map(
      ({ name, summary: found, checkedAt, cause }) =>
        `${name}: ${found}${checkedAt ? ` · ${toTheSecond(checkedAt)}` : ''}. ${cause}`,
    );
    const explanation = `${title}. ${told.join(' ')} Die Linie zeigt eine logische Abhängigkeit, keinen gemessenen Nachrichtenstrom.`;
    return { id, title, health, summary, services, explanation };
  });
}

export interface Incident {
  readonly id: string;
  readonly service?: string;
  readonly title: string;
  readonly message: string;
  readonly health: Exclude<Health, 'ok'>;
  readonly checkedAt: number | null;
  readonly status: number | null;
  readonly ms: number | null;
  readonly next: string;
  /** What the monitor has done by itself. */
  readonly actions: readonly object[];
  readonly evidence?: unknown;
  readonly recommendations?: readonly string[];
  readonly scope?: unknown;
  readonly fresh: boolean;
}

type Finding = Readonly<Record<string, unknown>>;

/** Findings come as a list, or as a record by id; a bare text is an id in the one and a message in the other. */
function findingsOf({ incidentDetails, issueDetails, issues }: MonitorReport): Finding[] {
  const found = incidentDetails ?? issueDetails ?? issues;
  if (Array.isArray(found)) return found.map((item) => (typeof item === 'string' ? { id: item } : fieldsOf(item)));
  return Object.entries(fieldsOf(found)).map(([id, item]) =>
    typeof item === 'string' ? { id, message: item } : { id, ...fieldsOf(item) },
  );
}

function healthOf(finding: Finding, state: ServiceState | undefined, fresh: boolean): Incident['health'] {
  if (state) return state.health === 'critical' ? 'critical' : 'attention';
  return fresh && [finding.severity, finding.health].includes('critical') ? 'critical' : 'attention';
}

function incidentOf(finding: Finding, id: string, report: MonitorReport, now: number): Incident {
  const probes = probesOf(report);
  const service = textOf(finding.service) || probes.find(([key]) => id.includes(key))?.[0];
  const probe = service === undefined ? undefined : fieldsOf(fieldsOf(report.services)[service]);
  const state = probe && serviceState(probe, report, now);
  const { at, fresh } = age(report, finding, now);
  const actions = itemsOf(finding.actions);
  return {
    id,
    ...(service !== undefined && { service }),
    title: textOf(finding.title) || textOf(probe?.label) || knownName(service ?? '') || `Monitorbefund · ${id}`,
    message:
      textOf(finding.message ?? finding.detail) ||
      (state?.cause ?? 'Detaillierte Ursache wurde in diesem Messstand nicht übermittelt.'),
    health: healthOf(finding, state, fresh),
    checkedAt: secondsOf(finding.checkedAt ?? finding.at) || (state?.checkedAt ?? at),
    status: state?.status ?? null,
    ms: state?.ms ?? null,
    next: textOf(finding.next ?? finding.recommendation) || (state?.next ?? ''),
    actions: actions.filter((action) => typeof action === 'object' && action !== null),
    evidence: finding.evidence,
    recommendations: actions.filter((action) => typeof action === 'string'),
    scope: finding.scope,
    fresh,
  };
}

export function incidents(report: MonitorReport, now: number = present()): Incident[] {
  const list = new Map<string, Incident>();
  const add = (incident: Incident) => list.has(incident.id) || list.set(incident.id, incident);
  for (const finding of findingsOf(report)) {
    add(incidentOf(finding, textOf(finding.id) || `monitor-${list.size}`, report, now));
  }

  const told = new Set([...list.values()].map(({ service }) => service));
  for (const [key, probe] of probesOf(report)) {
    const { health, cause, ...state } = serviceState(probe, report, now);
    if (!state.fresh || health === 'ok' || told.has(key)) continue;
    const { checkedAt, status, ms, next, fresh } = state;
    const title = nameOf(key, probe);
    add({
      id: `service-${key}`,
      service: key,
      title,
      message: cause,
      health,
      checkedAt,
      status,
      ms,
      next,
      actions: [],
      fresh,
    });
  }

  const monitor = age(report, {}, now);
  if (!monitor.fresh) {
    add({
      id: 'monitor-freshness',
      title: monitor.at ? 'Monitorstand ist veraltet' : 'Monitorstand fehlt',
      message: monitor.at
        ? 'Die Dienstproben sind nicht mehr aktuell. Alte Fehler und frühere Erfolge bestätigen den jetzigen Zustand nicht.'
        : 'Keine aktuelle, zeitlich bestätigte Dienstprobe vorhanden.',
      health: 'attention',
      checkedAt: monitor.at,
      status: null,
      ms: null,
      next: 'Aktuellen Monitorstand abrufen und planmäßigen Monitorlauf prüfen.',
      actions: [],
      fresh: false,
    });
  }
  return [...list.values()];
}

const SUMMARIES: Readonly<Record<Health, string>> = {
  ok: 'Alle aktuellen Dienstproben erfolgreich',
  attention: 'Messwerte benötigen Aufmerksamkeit',
  critical: 'Mindestens eine Dienstprobe fehlgeschlagen',
};

export interface HealthSummary {
  readonly health: Health;
  readonly text: string;
}

export function summary(report: MonitorReport, now: number = present()): HealthSummary {
  const states = probesOf(report).map(([, probe]) => serviceState(probe, report, now));
  if (states.length === 0) return { health: 'attention', text: 'Keine Dienstmessung bestätigt' };
  const { health } = worst(states);
  return { health, text: SUMMARIES[health] };
}

const DASHBOARD: Readonly<Record<Health, string>> = {
  ok: 'Alle aktuellen Dienstproben erfolgreich',
  attention: 'Messstand oder Befunde benötigen Aufmerksamkeit',
  critical: 'Bestätigter kritischer Befund · Details prüfen',
};

/** The line in the side bar. */
export function dashboardStatus(report: MonitorReport, now: number = present()): HealthSummary {
  const parts = [summary(report, now), ...connections(report, now), ...incidents(report, now)];
  const { health } = worst(parts.map((part) => ({ health: part.health, summary: '' })));
  return { health, text: DASHBOARD[health] };
}
