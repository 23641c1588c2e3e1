// How the server is doing, and which versions of the app run: as lines of a name and a value.

import { locale, t, tAny } from '../../../page/texts.ts';
import { inUnits, timeText } from '../../../shared/formats.ts';
import type { ModerationActions } from '../../../shared/moderation/moderation-actions.ts';

export interface Figures {
  readonly heading: string;
  readonly note: string;
  readonly status: string;
  readonly lines: readonly (readonly [name: string, value: string])[];
}

/** The time to the second. It is given in Unix seconds. */
export const exactly = (at: number): string => timeText(at * 1000, 'mediumSeconds', locale());

type Overview = ModerationActions['moderation-overview']['out'];

const reached = (reachable: boolean | null) =>
  reachable === null ? t('Messung fehlt oder ist veraltet') : reachable ? t('Erreichbar') : t('Nicht erreichbar');

/** `latency` in milliseconds. */
export function serverFigures(
  { serverTime, apps, services, checkedAt, phpVersion, requestMemoryBytes, hostFreeBytes }: Overview,
  latency: number,
): Figures {
  const free =
    hostFreeBytes === null
      ? t('Nicht verfügbar')
      : t('{size} GiB · kein Konto-Kontingent', { size: inUnits(hostFreeBytes, 'GiB', 1) });
  return {
    heading: t('Administrative Funktionen'),
    note: t(
      'Live verbundene Clients und Servermessungen. Offline gestartete Apps sind nicht erkennbar. Serverproben laufen minütlich; die Übersicht aktualisiert sich alle 15 Sekunden.',
    ),
    status: t('Serverzeit {time} · Antwortzeit dieses Abrufs {latency} ms', {
      time: exactly(serverTime),
      latency: Math.round(latency),
    }),
    lines: [
      [t('Clients online'), apps ? String(apps.total) : t('Messung nicht verfügbar')],
      ...(apps?.versions ?? []).map(({ label, count }) => [tAny(label), t('{count} verbunden', { count })] as const),
      ...Object.values(services).map(
        ({ label, reachable, ms }) =>
          [tAny(label), `${reached(reachable)}${ms === null ? '' : ` · ${ms} ms`}`] as const,
      ),
      [t('Serverproben vom'), checkedAt ? exactly(checkedAt) : t('Noch keine Messung')],
      ['PHP', phpVersion],
      [t('Speicher dieses Abrufs'), `${inUnits(requestMemoryBytes, 'MiB', 1)} MiB`],
      [t('Freier Platz auf Host-Dateisystem'), free],
    ],
  };
}

export const appFigures = ({ total, checkedAt, versions }: ModerationActions['moderation-apps']['out']): Figures => ({
  heading: t('Administration · Laufende Apps'),
  note: t(
    'Verbindungen der letzten 60 Sekunden, einschließlich Gäste. Neue Apps werden pro Programmstart gezählt; Wiederverbindungen werden zusammengefasst. Ältere Versionen melden ihre Version noch nicht. Offline laufende Apps können nicht erfasst werden. Keine Geräte- oder Kontodaten.',
  ),
  status: t('{count} aktuell verbunden · Stand {time} · automatisch alle 15 Sekunden', {
    count: total,
    time: exactly(checkedAt),
  }),
  lines: versions.map(({ label, count }) => [
    tAny(label),
    count === 1 ? t('{count} App', { count }) : t('{count} Apps', { count }),
  ]),
});
