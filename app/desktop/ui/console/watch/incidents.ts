// All findings: each with what was measured and when, what follows from it, and what to do next.
//   openIncidents(report, { request: page.ask, date, onUpdated })
import { html, nothing, type TemplateResult } from 'lit-html';
import { type OpenDialog, openDialog } from '../../../../page/kit/dialog.ts';
import { statusLine } from '../../../../page/kit/status.ts';
import { isNumber, toTheSecond } from '../../../../shared/console/formats.ts';
import { type Incident, incidents } from '../../../../shared/console/service-health.ts';
import { type MonitorReport, SERVICE_NAMES, textOf } from '../../../../shared/console/service-state.ts';
import { fieldsOf, itemsOf } from '../../../../shared/is-record.ts';
import { wordFor } from '../../../../shared/word-for.ts';
import { sign } from '../blocks/signs.ts';

export interface IncidentsContext {
  request(action: 'admin-overview', fields: { readonly refresh: true }): Promise<unknown>;
  onUpdated?(report: MonitorReport): unknown;
}

const KEYS = 20;
const EVENTS = 15;

const LABELS: Readonly<Record<string, string>> = {
  expectedHttpStatus: 'Erwarteter HTTP-Status',
  observedHttpStatus: 'Gemeldeter HTTP-Status',
  recordedMs: 'Aufgezeichnete Dauer (ms)',
  curlError: 'Transport-Fehlernummer',
  monitorReportedOk: 'Probe als erfolgreich gemeldet',
  recordedWebWorkerCount: 'Aufgezeichnete Web-PHP-Prozesse',
  note: 'Einordnung',
};
const SCOPES: Readonly<Record<string, string>> = {
  tivora: 'Tivora',
  quellmark: 'Ostrilo Quellmark',
  hosting: 'gemeinsames Hosting',
};
const DECISIONS: Readonly<Record<string, string>> = {
  observe: 'Weiter beobachten',
  cooldown: 'Wartefrist zwischen Entstörungsversuchen',
  escalate: 'Weitere Ursachenklärung erforderlich',
  consider: 'Begrenzte Maßnahme wird geprüft',
  'no-stuck-cohort': 'Kein passender festhängender Prozessverbund erkannt',
  terminated: 'Gezielte Prozessbeendigung gemeldet',
  disabled: 'Automatische Entstörung ausgeschaltet',
  'stale-observation': 'Keine Aktion anhand veralteter Beobachtung',
  error: 'Entstörungsprüfung meldet einen Fehler',
  unavailable: 'Keine Entstörungsentscheidung übermittelt',
};
const HELP =
  'Lädt die zuletzt gespeicherten Verwaltungs- und Monitorwerte neu. Der Servermonitor misst unabhängig im Minutentakt; dieser Knopf startet keine zusätzliche Dienstprobe, Prozessbeendigung oder Serverneustart. Der Messzeitpunkt zeigt, ob eine neuere Probe vorliegt.';

function valueText(value: unknown): string | undefined {
  if (value === null) return 'nicht übermittelt';
  if (typeof value === 'boolean') return value ? 'Ja' : 'Nein';
  return typeof value === 'string' || typeof value === 'number' ? String(value) : undefined;
}

export function evidenceLines(evidence: unknown): string[] {
  if (typeof evidence === 'string') return [textOf(evidence)];
  return Object.entries(fieldsOf(evidence))
    .slice(0, KEYS)
    .flatMap(([key, value]) => {
      if (key === 'events' && Array.isArray(value)) {
        return value.slice(0, EVENTS).map((event) => {
          const { host, httpStatus, count, scope } = fieldsOf(event);
          return `${host} · HTTP ${httpStatus} · ${count} Ereignisse${scope === 'other-site' ? ' · andere Webseite' : ''}`;
        });
      }
      const text = valueText(value);
      return text === undefined ? [] : [`${wordFor(LABELS, key)}: ${text}`];
    });
}

export function actionText(action: unknown, dateOf: (value: unknown) => string = toTheSecond): string {
  if (typeof action === 'string') return textOf(action);
  const { message, description, label, at, state, acceptedCount, remainingCount } = fieldsOf(action);
  return [
    textOf(message) || textOf(description) || textOf(label) || 'Aktion ohne Beschreibung',
    at ? dateOf(at) : '',
    state ? `Status: ${state}` : '',
    isNumber(acceptedCount) ? `angenommene Signale: ${acceptedCount}` : '',
    isNumber(remainingCount) ? `verbleibende Prozesse: ${remainingCount}` : '',
  ]
    .filter(Boolean)
    .join(' · ');
}

const lines = (all: readonly string[]) =>
  all.length > 0
    ? html`<p class="note">${all.map((line, index) => html`${index > 0 ? html`<br>` : nothing}${line}`)}</p>`
    : nothing;

function section(incident: Incident, report: MonitorReport): TemplateResult {
  const { title, message, health, checkedAt, fresh, service, status, ms, scope, evidence, actions } = incident;
  const { next, recommendations = [] } = incident;
  const probe = fieldsOf(fieldsOf(report.services)[service ?? '']);
  const name =
    service === undefined ? 'nicht einzeln zugeordnet' : textOf(probe.label) || wordFor(SERVICE_NAMES, service);
  const measured = [
    `Messzeit: ${checkedAt ? toTheSecond(checkedAt) : 'nicht bestätigt'}${fresh ? '' : ' · nicht aktuell'}`,
    `Betroffener Dienst: ${name}${status ? ` · HTTP ${status}` : ''}${ms === null ? '' : ` · ${ms} ms`}`,
    ...(textOf(scope) ? [`Geltungsbereich: ${wordFor(SCOPES, textOf(scope))}`] : []),
  ];
  const done = actions.map((action) => actionText(action));
  return html`<section class="finding" data-health=${health}><h3>${sign()}${title}</h3><p>${message}</p>
    ${lines(measured)}${lines(evidenceLines(evidence))}
    <h4>Gemeldete Hintergrundaktionen</h4>${(done.length > 0 ? done : ['Zu diesem Befund wurde keine ausgeführte Hintergrundaktion übermittelt.']).map((line) => html`<p>${line}</p>`)}
    <h4>Möglicher nächster Schritt</h4><p>${next || 'Aktuellen Monitorstand und Dienstprotokoll prüfen.'}</p>
    ${recommendations.filter((each) => each !== next).map((each) => html`<p>Empfehlung aus dem Monitor: ${each}</p>`)}</section>`;
}

function checkText(check: unknown): string {
  const { id, ok, httpStatus, ms } = fieldsOf(check);
  const outcome = ok === true ? 'erfolgreich' : ok === false ? 'fehlgeschlagen' : 'nicht bestätigt';
  return `Probe nach Maßnahme: ${wordFor(SERVICE_NAMES, String(id))} · ${outcome}${httpStatus ? ` · HTTP ${httpStatus}` : ''}${isNumber(ms) ? ` · ${ms} ms` : ''}`;
}

function recovery(report: MonitorReport): TemplateResult {
  const { recoveryDetails, recovery: plain } = report as Readonly<Record<string, unknown>>;
  const given = recoveryDetails ?? plain;
  const { decision = given, message, at, actions, checksAfter } = fieldsOf(given);
  const present = (each: unknown) => each !== null && each !== undefined;
  return html`<section class="finding"><h3>Letzte gemeldete Entstörungsentscheidung</h3>
    <p>${textOf(message) || (textOf(decision) && wordFor(DECISIONS, textOf(decision))) || 'Nicht übermittelt'}</p>
    ${lines([
      ...(at ? [`Gemeldet: ${toTheSecond(at)}`] : []),
      ...itemsOf(actions)
        .filter(present)
        .map((action) => actionText(action)),
      ...itemsOf(checksAfter).filter(present).map(checkText),
    ])}
    <p class="note">Durch das Öffnen dieser Anzeige wird keine Entstörungsmaßnahme ausgeführt.</p></section>`;
}

export function openIncidents(given: MonitorReport, { request, onUpdated }: IncidentsContext): OpenDialog {
  let report = given;
  let failure = '';
  let busy = false;

  async function checkAgain(): Promise<void> {
    if (busy) return;
    busy = true;
    failure = '';
    dialog.redraw();
    try {
      const newer = (await request('admin-overview', { refresh: true })) as MonitorReport;
      // Anyone who has closed the dialogue doesn't wait for the answer any more.
      if (dialog.signal.aborted) return;
      report = newer;
      onUpdated?.(newer);
    } catch (error) {
      const message = (
        textOf(fieldsOf(error).message) ||
        (error instanceof Error && error.message) ||
        'Unbekannter Abruffehler'
      ).replace(/\.$/, '');
      failure = `Abruf nicht bestätigt: ${message}. Die letzten bestätigten Befunde bleiben sichtbar; kein Gesamtausfall ist damit nachgewiesen.`;
    } finally {
      busy = false;
      if (!dialog.signal.aborted) dialog.redraw();
    }
  }

  const dialog = openDialog({
    heading: 'Auffälligkeiten · Befunde und Messhinweise',
    className: 'beside observability-dialog',
    body() {
      const found = incidents(report);
      return html`${statusLine({ text: failure, tone: 'bad' })}
        <p class="note">Die Anzeige trennt konkrete Dienstfehler von Anmeldung, Transport und fehlenden aktuellen Messungen. Eine einzelne Probe bestätigt keinen Ausfall aller Dienste.</p>
        ${found.length > 0 ? found.map((incident) => section(incident, report)) : html`<p>Keine aktuellen Auffälligkeiten gemeldet.</p>`}
        ${recovery(report)}`;
    },
    foot: ({ close }) =>
      html`<button type="button" class="btn line" data-admin-help=${HELP} ?disabled=${busy} @click=${checkAgain}>Erneut prüfen</button>
        <button type="button" class="btn quiet out" @click=${close}>Schließen</button>`,
  });
  return dialog;
}
