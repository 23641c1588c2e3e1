// What is known of a report before somebody has looked into it: its device, the server's first look, whether the
// confirmation went out, and what happened since.
import { html, nothing, type TemplateResult } from 'lit-html';
import { statusLine } from '../../../../page/kit/status.ts';
import { toTheMinute } from '../../../../shared/console/formats.ts';
import type { FeedbackTicket, TicketAnalysis, TicketsActions } from '../../../../shared/console/tickets-actions.ts';
import { recordIn } from '../../../../shared/is-record.ts';
import { ownOf } from '../../../../shared/word-for.ts';
import { table } from '../blocks/table.ts';

type Events = TicketsActions['admin-ticket-detail']['out']['events'];

/** What happened to a ticket since it came; a reason where that couldn't be loaded, and nothing until it is there. */
export type History = { readonly events?: Events; readonly error?: string };

const PRIORITIES: Readonly<Record<string, string>> = { high: 'Hoch · prüfen', normal: 'Normal', low: 'Niedrig' };
const RECEIPTS: Readonly<Record<string, string>> = {
  none: 'Keine E-Mail angefordert',
  pending: 'E-Mail wartet auf Serververarbeitung',
  sending: 'Versand läuft',
  sent: 'Mailserver hat die E-Mail angenommen',
  failed: 'Versand fehlgeschlagen',
  unknown: 'Versandstatus unklar · keine automatische Wiederholung',
  suppressed: 'Weitere E-Mail innerhalb einer Stunde vermieden',
};

const valueText = (value: unknown) => (typeof value === 'object' ? JSON.stringify(value) : String(value));

function device(diagnostics: string | undefined): TemplateResult | typeof nothing {
  const facts = Object.entries(recordIn(diagnostics ?? '') ?? {});
  if (facts.length === 0) return nothing;
  return html`<section class="part"><h3>Technische Angaben (vom meldenden Gerät)</h3>
    <ul class="device">${facts.map(([name, value]) => html`<li class=${typeof value === 'object' ? 'all' : nothing}><span>${name}:</span> ${valueText(value)}</li>`)}</ul></section>`;
}

const lines = (heading: string, texts: readonly string[] | undefined) =>
  html`<section><h4>${heading}</h4><ul>${(
    texts?.length ? texts : ['Keine Ergänzung aus der automatischen Vorprüfung.']
  ).map((text) => html`<li>${text}</li>`)}</ul></section>`;

const firstLook = (analysis: TicketAnalysis, at: number | undefined) =>
  html`<p><b class=${analysis.priority === 'high' ? 'high' : ''}>Priorität: ${ownOf(PRIORITIES, analysis.priority) ?? analysis.priority}</b></p>
    <p>${analysis.summary}</p>
    <p class="note">${analysis.confidence}</p>
    <div class="assessed">${lines('Erkannte Hinweise', analysis.signals)}${lines('Noch zu klären', analysis.missing)}${lines(
      'Empfohlene Prüfschritte',
      analysis.nextSteps,
    )}</div>
    <p class="note">Screenshot: ${analysis.screenshot}<br>Vorprüfung: ${toTheMinute(at)} · ${analysis.engine}</p>`;

function past({ events, error }: History): TemplateResult | typeof nothing {
  if (error) return statusLine({ text: error, tone: 'bad' });
  if (!events) return nothing;
  const rows = events.map(({ created, detail }, key) => ({ key, cells: [toTheMinute(created), detail] }));
  return table(['Zeit', 'Vorgang'], rows, { look: 'words' });
}

export const analysisOf = (ticket: FeedbackTicket, history: History): TemplateResult => {
  const { diagnostics, analysis, analyzed_at, receipt_state = '' } = ticket;
  return html`${device(diagnostics)}
    <section class="part"><h3>Auswertung & Bearbeitungsverlauf</h3>
      ${analysis ? firstLook(analysis, analyzed_at) : html`<p>Die serverseitige Vorprüfung steht noch aus.</p>`}
      <p>Eingangsbestätigung: ${ownOf(RECEIPTS, receipt_state) ?? 'Nicht erfasst'}<br>
        <span class="note">Eine Mailserver-Annahme bestätigt noch keine Zustellung ins Postfach.</span></p>
      ${past(history)}</section>`;
};

/** Asks for a ticket's history. It never fails: the reason why there is none stands in the history's place. */
export function createHistory(ask: () => Promise<{ readonly events: Events }>) {
  let now: History = {};
  return {
    get now() {
      return now;
    },
    async load(): Promise<void> {
      now = await ask().catch((error: Error) => ({ error: error.message }));
    },
  };
}
