// The first page: whether all is well, what isn't, and what waits for somebody.
import { html, nothing, type TemplateResult } from 'lit-html';
import { projectStatus } from '../../../../shared/console/agent-status.ts';
import { bytes, NONE, number, toTheSecond } from '../../../../shared/console/formats.ts';
import type { Health } from '../../../../shared/console/shell-actions.ts';
import type { ModeratorOverview } from '../../../../shared/console/watch-actions.ts';
import { ranks } from '../blocks/bars.ts';
import { lineChart } from '../blocks/line-chart.ts';
import { figure, panel, row, sheet } from '../blocks/panel.ts';
import { shares } from '../blocks/shares.ts';
import { sign } from '../blocks/signs.ts';
import { table } from '../blocks/table.ts';
import { type TopologyPart, topology } from '../blocks/topology.ts';
import { cockpit } from '../cockpit/cockpit.ts';
import { untilStale } from '../cockpit/not-current.ts';
import { type Open, type Page, view } from '../page.ts';
import { openDetails } from '../shell/tiles.ts';
import { openIncidents } from './incidents.ts';
import { latestAccounts } from './latest-accounts.ts';
import { mediaOf, type Report, standingOf } from './report.ts';
import { serviceTable } from './service-table.ts';
import { waitingPanel } from './waiting.ts';

const SLOW_DATABASE_MS = 200;

const VERDICTS: Readonly<Record<Health, readonly [small: string, bold: string]>> = {
  ok: ['Alle aktuellen Dienstproben erfolgreich', 'Die gemessenen Dienste sind im aktuellen Prüfstand erreichbar.'],
  critical: [
    'Bestätigter Dienstfehler · Details prüfen',
    'Mindestens ein konkreter Dienst meldet einen bestätigten Fehler.',
  ],
  attention: [
    'Aufmerksamkeit · Messstand und Befunde prüfen',
    'Mindestens ein Befund oder eine fehlende aktuelle Messung benötigt Aufmerksamkeit.',
  ],
};

/** The page to which each box of the map leads, in the map's order. */
const TARGETS = ['system', 'system', 'system', 'content', 'users', 'storage'] as const;

export const incidentsOf = (page: Page, report: Report) => (): void => {
  const dialog = openIncidents(report, {
    request: page.ask,
    // New findings hold for the page as well, so it loads anew.
    onUpdated: () => void page.refresh(),
  });
  page.signal.addEventListener('abort', dialog.close, { signal: dialog.signal });
};

function agent(page: Page, report: Report): unknown {
  if (page.role !== 'owner' || !report.projectStatus) return nothing;
  const { ssh, work } = projectStatus(report.projectStatus);
  return html`<div class="project" data-health=${ssh.health}>${sign()}<span>${ssh.label}</span>
    <p class="note">Letzte bestätigte Prüfung: ${toTheSecond(ssh.checkedAt)}<br>Arbeitsmeldung: ${work.label} · ${toTheSecond(work.checkedAt)}</p>${
      page.mayOpen('ai')
        ? html`<button type="button" class="btn quiet small" @click=${() => page.go('ai')}>KI- und Verbindungsdetails</button>`
        : nothing
    }</div>`;
}

function verdict(page: Page, report: Report, health: Health, open: () => void): TemplateResult {
  const [detail, bold] = VERDICTS[health];
  return panel(
    { title: 'Betriebsstatus · jetzt', detail: untilStale(detail, 'Letzter Stand · nicht aktuell bestätigt'), health },
    html`<strong class="verdict">${untilStale(bold, 'Ob die Dienste gerade erreichbar sind, ist nicht bestätigt.')}</strong>
      <p class="note">Letzte Dienstmessung: ${toTheSecond(report.monitor.checkedAt)} · Verwaltungsabruf: ${toTheSecond(report.serverTime)}</p>
      <div class="acts"><button type="button" class="btn soft small" @click=${open}>Dienstbefunde & Messhinweise öffnen</button></div>`,
    agent(page, report),
  );
}

function figures(report: Report, health: Health, open: () => void): TemplateResult {
  const { apps, counts, databaseMs, incidentDetails } = report;
  const findings = incidentDetails.length;
  return html`<div class="stack">
    ${figure({ label: 'Clients online', value: number(apps.total), note: 'Verbindungen der letzten 60 Sekunden' })}
    ${figure({ label: 'Registrierte Konten', value: number(counts.users), note: 'Alle registrierten Konten' })}
    ${figure({
      label: 'Datenbank',
      value: `${databaseMs ?? NONE} ms`,
      note: 'Dauer der Übersichtsabfragen',
      health: databaseMs > SLOW_DATABASE_MS ? 'attention' : undefined,
    })}
    ${figure({
      label: 'Second Layer',
      value: number(counts.layers),
      note: `${number(counts.posts)} Beiträge · ${number(counts.reviews)} Rezensionen`,
    })}
    ${figure({
      label: 'Auffälligkeiten',
      value: findings,
      note: 'Monitorbefunde · Details und Messhinweise öffnen',
      health: health === 'ok' ? undefined : health,
      press: { label: `Auffälligkeiten: ${findings} Monitorbefunde: Details und Messhinweise öffnen`, run: open },
    })}</div>`;
}

const LEGEND = html`<ul class="topology-legend"><li><i class="health" data-health="ok"></i>Frische Probe erfolgreich</li
  ><li><i class="health" data-health="attention"></i>Aufmerksamkeit / Stand prüfen</li
  ><li><i class="health" data-health="critical"></i>Konkrete Dienstprobe fehlgeschlagen</li
  ><li>Linien: logische Abhängigkeiten, kein gemessener Datenstrom</li></ul>`;

function charts(report: Report): TemplateResult {
  const { history, media, mediaLimit } = report;
  const times = history.flatMap(({ at, ms }) =>
    ms['tivora-layer'] === undefined ? [] : [{ at, value: ms['tivora-layer'] }],
  );
  return row(
    panel(
      { title: 'Antwortzeiten', detail: 'Letzte 24 Stunden · 5-Minuten-Maxima' },
      lineChart(times),
      html`<p class="note">Second-Layer-Endpunkt · Lücken bedeuten fehlende Messungen.</p>`,
    ),
    panel(
      { title: 'Fehlgeschlagene Proben', detail: 'Letzte 24 Stunden' },
      lineChart(
        history.map(({ at, failed }) => ({ at, value: failed })),
        { error: true },
      ),
      html`<p class="note">Anzahl auffälliger Dienste pro Messpunkt, keine HTTP-Fehlerquote.</p>`,
    ),
    panel(
      { title: 'Medien-Speicher', detail: bytes(mediaOf(report)) },
      shares(media),
      html`<p class="note">Medienlimit: ${bytes(mediaLimit)}</p>`,
    ),
  );
}

function community({ counts }: Report): TemplateResult {
  const bars = [
    ['Beiträge', counts.posts],
    ['Rezensionen', counts.reviews],
    ['Fotos', counts.photos],
    ['Videos', counts.videos],
    ['Kommentare', counts.comments],
  ] as const;
  return panel({ title: 'Community · Inhalte' }, ranks(bars.map(([label, value = 0]) => ({ label, value }))));
}

const moderators = (page: Page, { moderationSummary, counts }: ModeratorOverview): TemplateResult =>
  html`<div class="sheet moderator">${waitingPanel(page, moderationSummary)}${panel(
    { title: 'Moderation · Community im Blick' },
    html`<div class="counts">${table(
      ['Bereich', 'Anzahl'],
      Object.entries(counts).map(([key, count]) => ({ key, cells: [key, number(count)] })),
    )}</div>`,
  )}</div>`;

export const open: Open = (page) => {
  const accounts = latestAccounts(page);

  function content(report: Report): TemplateResult {
    const { health, text, incidents } = standingOf(report);
    const open = incidentsOf(page, report);
    const worst = incidents.some((each) => each.health === 'critical')
      ? 'critical'
      : incidents.length > 0
        ? 'attention'
        : 'ok';
    const press = ({ title, explanation, node }: TopologyPart) => {
      const wanted = node === undefined ? 'system' : (TARGETS[node] ?? 'system');
      openDetails({ title, text: explanation, page: page.mayOpen(wanted) ? wanted : 'system' }, page);
    };
    return html`<div class="with-brief">
      <div class="brief">${waitingPanel(page, report.moderationSummary)}${verdict(page, report, health, open)}</div>
      ${sheet(
        html`<div class="row split map">${panel(
          {
            title: 'Abhängigkeiten · Live',
            detail: 'Vorhandene Dienstknoten und logische Verbindungen',
            health,
            page: 'system',
          },
          topology(report, { press }),
        )}${figures(report, worst, open)}</div>`,
        html`<div class="row split">${panel(
          { title: 'Systemübersicht · Live', detail: 'Messzeiten und logische Verbindungen', health },
          cockpit(page, report),
          LEGEND,
        )}${accounts.draw() || nothing}</div>`,
        charts(report),
        html`<div class="row split">${panel(
          { title: 'Systemstatus', detail: 'Letzte verfügbare Serverproben', health },
          serviceTable(report),
          health === 'ok' && incidents.length === 0
            ? nothing
            : html`<p class="note">${text}. Prüfe den konkreten Befund und seine Messzeit.</p>
                <div class="acts"><button type="button" class="btn line small" @click=${open}>Auffälligkeiten und Messhinweise</button></div>`,
        )}${community(report)}</div>`,
      )}</div>`;
  }

  return view({
    load() {
      // Moderators don't see the list of accounts here.
      if (page.role !== 'moderator') accounts.refresh();
      return page.ask('admin-overview', {});
    },
    draw: (reply) => (page.role === 'moderator' ? moderators(page, reply) : content(reply as Report)),
  });
};
