// What runs, in which versions, how large it is, and what was noticed.
import { html, nothing, type TemplateResult } from 'lit-html';
import { bytes, NONE, number, toTheSecond } from '../../../../shared/console/formats.ts';
import { facts, panel, row, sheet } from '../blocks/panel.ts';
import { badge } from '../blocks/signs.ts';
import { num, table } from '../blocks/table.ts';
import { cockpit } from '../cockpit/cockpit.ts';
import { type Open, type Page, view } from '../page.ts';
import { incidentsOf } from './overview.ts';
import { mediaOf, type Report, standingOf } from './report.ts';
import { serviceTable } from './service-table.ts';

const FAMILIES: Readonly<Record<string, string>> = { chromium: 'Chromium', firefox: 'Firefox' };

/** A plugin's version as the console writes it: "0.38.16" for Chromium is CHR.0.26.38.16. */
export function pluginLabel(platform: string, version: string): string {
  const [first = '', ...others] = version.split('.');
  return [platform === 'firefox' ? 'FOX' : 'CHR', first, '26', ...others].join('.');
}

const versions = ({ apps }: Report): TemplateResult =>
  panel(
    { title: 'Verbundene Versionen', detail: 'Nur online gemeldete Clients' },
    table(
      ['Komponente', 'Version', num('Online')],
      apps.versions.map(({ platform = 'Unbekannt', label, count }) => ({
        key: `${platform} ${label}`,
        cells: [platform, label, number(count)],
      })),
      { empty: 'Gerade ist keine App verbunden.' },
    ),
    apps.plugins
      ? table(
          ['Plugin', 'Version', num('Verbindungen')],
          apps.plugins.map(({ platform, version, count }) => ({
            key: `${platform} ${version}`,
            cells: [FAMILIES[platform] ?? platform, pluginLabel(platform, version), number(count)],
          })),
          { empty: 'Gerade ist kein Plugin verbunden.' },
        )
      : nothing,
    html`<p class="note">Offline laufende Apps sind nicht erkennbar. Mehrere offene Web-App-Fenster sind mehrere Clients. Plugin-Meldungen werden pro verbundenem Browser zusammengefasst.</p>`,
  );

const sizes = (report: Report): TemplateResult =>
  panel(
    { title: 'Größen & Speicher', detail: 'Klare Messgrenzen' },
    table(
      ['Komponente', num('Größe'), num('Stand')],
      report.inventory.items.map(({ label, bytes: size, version }) => ({
        key: label,
        cells: [label, bytes(size), version ?? NONE],
      })),
    ),
    facts(
      [
        ['Datenbanken', bytes(report.databaseBytes)],
        ['Medien', bytes(mediaOf(report))],
        ['PHP-Speicher dieses Abrufs', bytes(report.requestMemoryBytes)],
        ['Freier Host-Dateisystemplatz', bytes(report.hostFreeBytes)],
      ],
      ['Serverbereich', 'Größe'],
    ),
    html`<p class="note">Freier Host-Platz ist kein gebuchtes Konto-Kontingent. Paketgrößen beziehen sich auf veröffentlichte Dateien; Web-/Website-Größen auf die im Manifest beschriebenen Dateien.</p>`,
  );

function findingsPanel(page: Page, report: Report): TemplateResult {
  const { incidents } = standingOf(report);
  const health = incidents.some((each) => each.health === 'critical')
    ? 'critical'
    : incidents.length > 0
      ? 'attention'
      : undefined;
  const incidentRows = incidents.map(({ id, title, message, checkedAt, health: level }) => ({
    key: id,
    cells: [
      badge(title, level === 'critical' ? 'blocked' : 'attention'),
      `${message} · Messzeit: ${toTheSecond(checkedAt)}`,
    ],
  }));
  const errors = Object.entries(report.phpErrors).map(([name, text]) => ({
    key: `error ${name}`,
    cells: [name, text],
  }));
  return panel(
    { title: 'Aktuelle Betriebsinformationen', health },
    html`<div class="findings">${table(
      ['Meldung', 'Wert'],
      [{ key: 'recovery', cells: ['Automatische Entstörung', report.recovery] }, ...incidentRows, ...errors],
      { look: 'words' },
    )}</div>
    <p class="note">Anfragen pro Sekunde, CPU-Auslastung und ein unabhängiger Außentest werden vom aktuellen Hosting nicht vollständig gemeldet und hier deshalb nicht als vermeintliche Messwerte dargestellt.</p>`,
    incidents.length > 0
      ? html`<div class="acts"><button type="button" class="btn line small" @click=${incidentsOf(page, report)}>Befunde, Aktionen und nächste Schritte öffnen</button></div>`
      : nothing,
  );
}

export const open: Open = (page) =>
  view({
    async load() {
      const start = performance.now();
      const reply = (await page.ask('admin-overview', {})) as Report;
      return { ...reply, roundTrip: Math.round(performance.now() - start) };
    },
    draw: (report) =>
      html`<div class="with-brief"><div class="brief">${cockpit(page, report)}</div>${sheet(
        panel(
          { title: 'Erreichbarkeit & Serverzeit' },
          serviceTable(report),
          html`<p class="note">Serverzeit: ${toTheSecond(report.serverTime)} · ${/^\d/.test(report.phpVersion) ? 'PHP ' : ''}${report.phpVersion} · Eigener Abruf ${report.roundTrip} ms</p>`,
        ),
        row(versions(report), sizes(report)),
        findingsPanel(page, report),
      )}</div>`,
  });
