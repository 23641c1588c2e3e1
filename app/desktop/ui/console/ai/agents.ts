// What the agents that work on the project have reported. An old report is no agent at work.
import { html, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { agentHealth } from '../../../../shared/console/agent-status.ts';
import type { AgentReport, AiOverview } from '../../../../shared/console/ai-actions.ts';
import { toTheMinute } from '../../../../shared/console/formats.ts';
import { wordFor } from '../../../../shared/word-for.ts';
import { note } from '../blocks/note.ts';
import { freshness, nothingHere, panel } from '../blocks/panel.ts';
import { count } from './words.ts';

const STATES: Readonly<Record<string, string>> = {
  working: 'Arbeitet',
  waiting: 'Wartet',
  idle: 'Bereit',
  blocked: 'Blockiert',
  complete: 'Abgeschlossen',
  unconfirmed: 'Status nicht frisch bestätigt',
};
const FRAMES: Readonly<Record<string, string>> = { attention: 'has-warning', critical: 'has-incident' };

function quotaOf({ usage, execution }: AgentReport): TemplateResult {
  if (usage) {
    const { day, used, limit, remaining, at } = usage;
    return html`<small>Kontingent ${day}: ${count(used)} / ${count(limit)} Aufrufe · ${count(remaining)} verbleibend<br>Kontingentstand: ${toTheMinute(at)}</small>`;
  }
  return html`<small>${
    execution === 'server'
      ? 'Kein eigenes gemessenes Aufrufkontingent gemeldet.'
      : 'Kein eigenes API-Kontingent: nutzt die Codex-Sitzung. Verbrauch nicht einzeln gemessen.'
  }</small>`;
}

function card(report: AgentReport): TemplateResult {
  const { id, fresh, task, execution, source, updatedAt } = report;
  const state = report.reportedState || report.state;
  const health = agentHealth(state, fresh);
  const title = `Arbeitsauftrag · ${report.name || id}`;
  return html`<article class="agent-report ${FRAMES[health] ?? ''}" data-health=${health} data-freshness=${freshness(fresh)}
    data-detail-title=${title} data-detail-page="ai"><h3><button type="button" class="tile-head" aria-haspopup="dialog"
      aria-label=${`${title}. Details öffnen`}>${report.name || id}</button></h3>
    <p class="state">${fresh ? '' : 'Letzter gemeldeter Status: '}${wordFor(STATES, state)}</p>
    <p>${task || 'Keine Tätigkeit gemeldet.'}</p>
    <small>${execution === 'server' ? 'Serverauftrag' : 'Codex-Entwicklungsauftrag'} · ${source || 'Gemeldeter Projektstatus'}</small>
    <small>Zuletzt bestätigt: ${toTheMinute(updatedAt)}</small>${quotaOf(report)}</article>`;
}

export function agentsPanel({ registry, agents = [] }: AiOverview): TemplateResult {
  const about = {
    title: 'Agenten & Arbeitsaufträge',
    detail: `${count(registry?.active)} frisch bestätigte laufende Aufträge`,
  };
  return panel(
    agents.length > 0 ? about : { ...about, health: 'unknown' },
    note(
      'Die Übersicht zeigt gemeldete Aufträge. Nach drei Minuten ohne neue Meldung ist ihre Tätigkeit nicht mehr aktuell bestätigt. Ein veralteter Eintrag zählt nicht als laufender Agent. Codex-Kontingente sind getrennt vom API-Tageslimit.',
    ),
    agents.length > 0
      ? html`<div class="agent-reports">${repeat(agents, ({ id }) => id, card)}</div>`
      : nothingHere(
          'Noch keine Agentenmeldungen vorhanden. Der eigene Entwicklungsdienst und sein bestätigter Laufstand werden oben getrennt angezeigt.',
        ),
  );
}

export const furtherWorkers = (): TemplateResult =>
  panel(
    { title: 'Weitere Arbeiter', detail: 'Ausbaustand' },
    note(
      'Vorhanden sind die oben aufgeführten Arbeiter für Feedback und öffentliche Produkthilfe. Jeder zeigt seinen eigenen Aktivierungsstand und sein Kontingent. Der eigene Entwicklungsarbeiter zeigt Einrichtung, Dienstnachweis und ausdrückliche Aufträge in seinem getrennten Bereich. Weitere Arbeiter brauchen eine definierte Aufgabe, eigene Messwerte und die bestehenden Freigaberegeln.',
    ),
  );
