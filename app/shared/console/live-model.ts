// What the cockpit above a page shows: one signal for each value that its answer reports.

import { fieldsOf, itemsOf } from '../is-record.ts';
import { wordFor } from '../word-for.ts';
import { projectStatus } from './agent-status.ts';
import { WORKER_STATES } from './ai-actions.ts';
import { isFresh, isNumber, number, secondsOf } from './formats.ts';
import type { ShownHealth } from './navigation-health.ts';
import { present } from './present.ts';
import { databaseState, probesOf, serviceState, textOf } from './service-state.ts';
import { percentFree } from './storage-standing.ts';

export interface LiveSignal {
  readonly id: string;
  readonly title: string;
  readonly value: number | string | null;
  readonly health: ShownHealth;
  readonly detail: string;
  readonly at: number | null;
  /** The page that is responsible for it. */
  readonly target: string;
}

export interface LiveModel {
  readonly page: string;
  readonly title: string;
  readonly rows: readonly LiveSignal[];
  /** When the server has measured, and whether that still holds. Only the storage page tells. */
  readonly sourceAt: number | null;
  readonly sourceFresh: boolean | null;
  /** The values come from an isolated copy. */
  readonly preview: boolean;
  readonly note: string;
}

type Fields = Readonly<Record<string, unknown>>;
type Signals = (
  reply: Fields,
  about: { readonly page: string; readonly now: number; readonly preview: boolean },
) => LiveSignal[];

const TITLES: Readonly<Record<string, string>> = {
  overview: 'Übersicht',
  system: 'System & Dienste',
  storage: 'Speicher & Sicherungen',
  ai: 'KI, API & Arbeiter',
  content: 'Öffentliche Inhalte',
  reports: 'Gemeldete Inhalte',
  mail: 'E-Mail-Dienste',
  users: 'Nutzerverwaltung',
  guests: 'Gäste',
  tickets: 'Feedback',
  stores: 'Store-Pakete',
  xp: 'XP & Stufenaufstieg',
  usage: 'Nutzungsstatistik',
  audit: 'Aktionsprotokoll',
  library: 'Dokumente & Sicherungen',
  levels: 'Stufen & Funktionen',
};
const NOTE =
  'Animationen visualisieren bestätigte Zustände und Aktualisierungen. Sie messen keinen Nachrichtenstrom, keine Bandbreite und keine CPU-Auslastung.';

/** What is counted, as operators read it. */
export const COUNTS: Readonly<Record<string, string>> = {
  users: 'Konten',
  layers: 'Second Layer',
  posts: 'Beiträge',
  reviews: 'Rezensionen',
  comments: 'Kommentare',
  ratings: 'Sternebewertungen',
  photos: 'Fotos',
  videos: 'Videos',
};
const SOURCES: Readonly<Record<string, string>> = {
  project: 'Projekt',
  database: 'Datenbank',
  release: 'Veröffentlichung',
};

/** Only numbers are times here. */
const timeOf = (value: unknown) => (isNumber(value) ? secondsOf(value) : null);
const inMs = (ms: number | null) => (ms === null ? null : `${number(ms)} ms`);

/** Reads how something is from the word of a server. */
function healthIn(health: unknown): ShownHealth {
  if (health === 'ok' || health === 'unknown') return health;
  return ['critical', 'error', 'blocked'].includes(String(health)) ? 'critical' : 'attention';
}

const services: Signals = (reply, { now, preview }) =>
  probesOf(reply).map(([key, probe]) => {
    const { health, ms, cause, next, checkedAt: at } = serviceState(probe, reply, now);
    const about = { id: key, title: textOf(probe.label) || key, health, at, target: 'system' };
    return preview && at === null
      ? {
          ...about,
          value: 'Keine Betriebsprobe im Testdatenbestand',
          detail:
            'Isolierte Arbeitsvorschau: Für diesen Dienst sind keine Betriebsproben in der getrennten Testumgebung vorhanden. Das ist kein Ausfallnachweis. Im echten Control Room stehen die Betriebsdaten.',
        }
      : { ...about, value: inMs(ms), detail: `${cause} ${next}` };
  });

const database: Signals = (reply, { now }) => {
  const { health, ms, cause, checkedAt: at } = databaseState(reply, now);
  return [{ id: 'database', title: 'Datenbank', value: inMs(ms), health, detail: cause, at, target: 'system' }];
};

const counts: Signals = (reply) => {
  const counted = fieldsOf(reply.counts);
  return Object.entries(COUNTS).flatMap(([key, title]) => {
    const value = counted[key];
    if (!isNumber(value)) return [];
    const detail = 'Gespeicherter Bestand dieses Verwaltungsabrufs. Keine Messung von Aktionen pro Sekunde.';
    const target = key === 'users' ? 'users' : 'content';
    return [{ id: `count-${key}`, title, value, health: 'ok', detail, at: timeOf(reply.serverTime), target }];
  });
};

const project: Signals = (reply, { now }) => {
  if (!reply.projectStatus) return [];
  const { ssh, work } = projectStatus(reply.projectStatus, now);
  return [
    {
      id: 'ssh',
      title: 'SSH-Verbindung',
      value: ssh.fresh ? (ssh.connected ? 'Verbunden' : 'Unterbrochen') : null,
      health: ssh.health,
      detail: `Getrennter Transportnachweis. ${ssh.label}`,
      at: ssh.checkedAt,
      target: 'ai',
    },
    {
      id: 'work',
      title: 'Entwicklung',
      value: work.label,
      health: work.health,
      detail: work.activity,
      at: work.checkedAt,
      target: 'projectchat',
    },
  ];
};

const overview: Signals = (reply, about) => {
  // An answer that measures nothing has no database either.
  const measured = reply.services !== undefined || reply.databaseMs !== undefined;
  return [
    ...services(reply, about),
    ...(measured ? database(reply, about) : []),
    ...counts(reply, about),
    ...project(reply, about),
  ];
};

const freeSpace = (value: unknown) => (isNumber(value) ? percentFree(value) : null);

const isMeasured = (reply: Fields, now: number) => reply.fresh !== false && isFresh(timeOf(reply.at), now);

const storage: Signals = (reply, { page, now }) => {
  const current = isMeasured(reply, now);
  const prefix = current ? '' : 'Letzter bekannter Servermessstand; aktuell nicht bestätigt. ';
  const [server, backups, local] = [fieldsOf(reply.server), fieldsOf(reply.backups), fieldsOf(reply.local)];
  const isPreview = fieldsOf(reply.context).preview === true;
  const common = { at: timeOf(reply.at), target: page };
  const disk: LiveSignal = {
    ...common,
    id: 'disk',
    title: 'Server-Dateisystem',
    value: freeSpace(server.freePercent),
    health: current ? healthIn(server.health) : 'attention',
    detail: `${prefix}${textOf(server.quotaNote) || 'Host-Dateisystem; die Hosting-Kontoquote ist damit nicht gemessen.'}`,
  };
  const backupSignals = Object.entries(SOURCES).map(([key, title]): LiveSignal => {
    const state = fieldsOf(backups.sourceStates)[key] ?? backups.inventoryState;
    const list = backups[key];
    const count = ['ok', 'missing', 'partial'].includes(String(state)) && Array.isArray(list) ? list.length : undefined;
    const unreadable =
      count === undefined ? 'Der Bestand ist nicht vollständig auslesbar; keine bestätigte Null. ' : '';
    const about = isPreview
      ? 'Isolierte Testumgebung. Diese Zahl beschreibt keine Sicherung des echten Betriebs.'
      : 'Bestand des begrenzten Serverinventars. Ein Dateieintrag ist noch kein vollständiger Prüfsummennachweis.';
    return {
      ...common,
      id: `backup-${key}`,
      title: `${isPreview ? 'Test-Sicherungen' : 'Sicherungen'} · ${title}`,
      value: count === undefined ? null : state === 'partial' ? `Mindestens ${count}` : count,
      health: count !== undefined && current && state !== 'partial' ? 'ok' : 'attention',
      detail: `${prefix}${unreadable}${about}`,
    };
  });
  const at = timeOf(local.at);
  const reported = local.fresh === true && isFresh(at, now);
  const volumeSignals = itemsOf(local.volumes).map((each, index): LiveSignal => {
    const volume = fieldsOf(each);
    return {
      id: `local-${index}`,
      title: `Entwicklungs-PC · ${textOf(volume.label)}`,
      value: freeSpace(volume.freePercent),
      health: reported ? healthIn(volume.health) : 'attention',
      detail: reported
        ? 'Frische lokale Speichermeldung.'
        : 'Letzte bekannte Meldung; der aktuelle freie Speicher ist nicht bestätigt.',
      at,
      target: page,
    };
  });
  return [disk, ...backupSignals, ...volumeSignals];
};

/** The first words of a worker's state, such as "Bereit". */
const workerState = (state: string) => wordFor(WORKER_STATES, state).split(' · ')[0];

const ai: Signals = (reply, { page }) => {
  const workers = itemsOf(reply.workers).map(fieldsOf);
  const states = workers.map(
    (worker, index): LiveSignal => ({
      id: `worker-${index}`,
      title: textOf(worker.name) || 'Arbeiter',
      value: workerState(textOf(worker.state)) || null,
      health: healthIn(worker.health),
      detail: `${textOf(worker.scope)} · Letzter bestätigter Lauf, keine Garantie für eine ständig offene Verbindung.`,
      at: timeOf(fieldsOf(worker.lastRun).at),
      target: page,
    }),
  );
  const quotas = workers.flatMap((worker, index): LiveSignal[] => {
    const value = fieldsOf(worker.usage).remaining;
    if (!isNumber(value)) return [];
    return [
      {
        id: `quota-${index}`,
        // Each worker has a quota of its own, so with several of them its title names the worker.
        title: workers.length > 1 ? `${textOf(worker.name) || 'Arbeiter'} · Analysen noch frei` : 'Analysen noch frei',
        value,
        health: value > 0 ? 'ok' : 'attention',
        detail: 'Rest des eingerichteten Tageslimits dieses Arbeiters. Kein Euro-Guthaben.',
        at: timeOf(reply.at),
        target: page,
      },
    ];
  });
  return [...states, ...quotas];
};

/** A page that measures nothing still says how many entries of its list are there. */
const displayed: Signals = (reply, { page }) =>
  Array.isArray(reply.items)
    ? [
        {
          id: 'displayed',
          title: 'Einträge dieser Ansicht',
          value: reply.items.length,
          health: 'ok',
          detail: reply.more
            ? 'Diese Liste ist paginiert. Weitere Einträge sind über die Seitenauswahl erreichbar.'
            : 'Angezeigte Einträge des gewählten Filters; keine Aussage über andere Bereiche.',
          at: timeOf(reply.at) ?? timeOf(reply.serverTime),
          target: page,
        },
      ]
    : [];

const PAGES: Readonly<Record<string, Signals>> = { overview, system: overview, storage, ai };

export function liveModel(page: string, given: unknown, now: number = present(), isPreview = false): LiveModel {
  const reply = fieldsOf(given);
  const preview = isPreview || reply.preview === true || fieldsOf(reply.context).preview === true;
  const about = { page, now, preview };
  const pageRows = (Object.hasOwn(PAGES, page) && PAGES[page]?.(reply, about)) || [];
  return {
    page,
    title: (Object.hasOwn(TITLES, page) && TITLES[page]) || page,
    rows: pageRows.length > 0 ? pageRows : displayed(reply, about),
    sourceAt: page === 'storage' ? timeOf(reply.at) : null,
    sourceFresh: page === 'storage' ? isMeasured(reply, now) : null,
    preview,
    note: NOTE,
  };
}
