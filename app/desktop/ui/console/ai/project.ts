// The coding agent: what it does and whether it can be reached, and how much of its account's subscription is left.
import { html, nothing, type TemplateResult } from 'lit-html';
import type { AgentUsage } from '../../../../shared/console/agent-actions.ts';
import { projectStatus, quotaStatus } from '../../../../shared/console/agent-status.ts';
import type { ProjectReportWithNote } from '../../../../shared/console/ai-actions.ts';
import { toTheMinute } from '../../../../shared/console/formats.ts';
import { note } from '../blocks/note.ts';
import { facts, panel, row } from '../blocks/panel.ts';

function work(report: ProjectReportWithNote | undefined): TemplateResult {
  const { work, ssh } = projectStatus(report);
  return panel(
    {
      title: 'Codex · Arbeit & Verbindung',
      detail: 'Getrennte Arbeits- und SSH-Nachweise',
      health: ssh.health === 'critical' ? 'critical' : work.health,
      fresh: work.fresh,
    },
    html`<p class="stand">${work.label}</p><p>${work.activity}</p>
      <p class="muted">${work.next ? `Als Nächstes: ${work.next}` : nothing}</p>`,
    facts(
      [
        ['Arbeitsmeldung', toTheMinute(work.checkedAt)],
        ['SSH', ssh.label],
        ['SSH geprüft', toTheMinute(ssh.checkedAt)],
      ],
      ['Nachweis', 'Stand'],
    ),
    note(
      report?.note ||
        'Ohne frische Meldung ist die aktuelle Tätigkeit oder Verbindung nicht bestätigt. Ein alter Eintrag ist kein Nachweis eines laufenden Agenten.',
    ),
  );
}

type Window = AgentUsage['windows'][number];

function quota({ label, usedPercent, resetsAt }: Window): TemplateResult {
  const renewal = html`<small>Erneuerung ${toTheMinute(resetsAt)}</small>`;
  if (typeof usedPercent !== 'number' || !Number.isFinite(usedPercent)) {
    return html`<li><span>${label} · Kontingent nicht verfügbar</span>${renewal}</li>`;
  }
  const left = Math.round(Math.min(100, Math.max(0, 100 - usedPercent)) * 10) / 10;
  return html`<li><span>${label} · ${left} % verfügbar</span>${renewal}
    <meter min="0" max="100" low="11" high="100" optimum="100" .value=${left} aria-label=${`${label} · ${left} Prozent verfügbar`}></meter></li>`;
}

function credits({ balance, unlimited }: Partial<NonNullable<AgentUsage['credits']>>): string {
  if (unlimited) return 'unbegrenzt';
  const amount = typeof balance === 'string' && balance.trim() ? Number(balance) : balance;
  return typeof amount === 'number' && Number.isFinite(amount)
    ? amount.toLocaleString('de-DE', { maximumFractionDigits: 2 })
    : 'nicht verfügbar';
}

function usage(report: ProjectReportWithNote | undefined): TemplateResult {
  const measured: Partial<AgentUsage> = report?.snapshot?.usage ?? {};
  const { windows = [], resets } = measured;
  const { at, fresh, health } = quotaStatus(measured, report?.now);
  return panel(
    {
      title: 'Codex · Nutzung & Credits',
      detail: 'Kontoweite Messung; getrennt von API-Aufrufen',
      health,
      fresh,
    },
    html`<p class="muted">Datenstand: ${toTheMinute(at)}${fresh ? '' : ' · nicht aktuell bestätigt'} · kontoweit, nicht nur dieses Projekt.</p>`,
    windows.length > 0
      ? html`<ul class="quotas">${windows.map(quota)}</ul>`
      : html`<p>Kontingente derzeit nicht verfügbar.</p>`,
    html`<p>Zusätzliche Credits: ${credits(measured.credits ?? {})}<br>Verfügbare Kontingent-Resets: ${resets ?? 'nicht verfügbar'}</p>`,
    note(
      'Credits, Codex-Kontingente und API-Tagesgrenzen sind getrennte Angaben. Es erfolgt hier kein Kauf und kein automatischer Reset.',
    ),
  );
}

export const projectOverview = (report?: ProjectReportWithNote): TemplateResult => row(work(report), usage(report));
