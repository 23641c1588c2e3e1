// The job that recomputes proven work from its sources, where a server has one.
import { html, nothing } from 'lit-html';
import { number, toTheMinute } from '../../../../shared/console/formats.ts';
import type { ReconciliationJob, ReconciliationPlan } from '../../../../shared/console/points-actions.ts';
import { openEdit } from '../blocks/dialogs.ts';
import { fold, panel } from '../blocks/panel.ts';
import { press } from '../blocks/press.ts';
import { num, table } from '../blocks/table.ts';
import type { Page } from '../page.ts';

const STATES: Readonly<Record<string, string>> = {
  'awaiting-publication': 'Wartet auf Veröffentlichung',
  queued: 'Vorgemerkt',
  prepared: 'Geprüfter Abgleich wird übernommen',
  held: 'Sicher angehalten',
  completed: 'Abgeschlossen',
};
const DIRECTLY = 3;

/** A summary in the server's words, or written out where it is a record. */
export const summaryText = (summary: string | object) =>
  typeof summary === 'string' ? html`<p>${summary}</p>` : html`<pre>${JSON.stringify(summary, null, 2)}</pre>`;

const sourcesIn = (sources: ReconciliationPlan['sources']) =>
  table(
    ['Quelle', 'Art', num('XP'), 'Quellkennungen'],
    sources.map(({ label, kind, points, sourceIds }, at) => ({
      key: at,
      cells: [label, kind === 'new_idea' ? 'Neue Idee' : 'Verbesserung', number(points), sourceIds.join(', ')],
    })),
  );

async function openPlan(page: Page): Promise<void> {
  const { users, counts, founderPoints, sources } = await page.ask('admin-xp-reconcile-plan', {});
  openEdit(page, {
    heading: 'Quellenabgleich · aktuelle Vorschau',
    className: 'wide',
    fields: () => html`<p>Der Auftrag ist fest an sein Quellpaket gebunden. Diese Vorschau verändert keine Punkte.</p>
      ${table(
        [num('Vorher'), num('Nachher'), num('Stufe danach'), num('Differenz')],
        users.map(({ before, after, delta }, at) => ({
          key: at,
          cells: [number(before.points), number(after.points), after.level, number(delta)],
        })),
      )}
      ${table(
        [num('Neue Ideen'), num('Verbesserungen'), num('Einmaliger Gründerbonus')],
        [{ key: 'all', cells: [number(counts.new_idea), number(counts.improvement), number(founderPoints)] }],
      )}
      ${sourcesIn(sources.slice(0, DIRECTLY))}
      ${fold('xp:source-job-preview', `Alle ${sources.length} Quellen aufklappen`, sourcesIn(sources))}`,
    leave: 'Schließen',
  });
}

export function sourceJob(page: Page, given: ReconciliationJob) {
  const { job, revision = 0, state, reason, attempts = 0, lastAt, targetVersion, summary, backup, canRetry } = given;
  const button = (label: string, work: () => unknown) =>
    html`<button type="button" class="btn line small" @click=${press(page, work)}>${label}</button>`;
  return panel(
    {
      title: 'Belegten Quellenstand neu berechnen',
      detail: `Vorbereiteter Auftrag · Ziel ${targetVersion ?? '—'}`,
      health: state === 'held' ? 'attention' : undefined,
    },
    html`<p class="stand">${STATES[state] ?? state}</p>
      <p class="note">${reason || 'Der bestehende Serverarbeiter übernimmt den fest gebundenen Quellenauftrag.'}</p>
      <p class="note">Versuche: ${attempts} · letzter Stand: ${lastAt ? toTheMinute(lastAt) : 'noch nicht gelaufen'}</p>`,
    summary ? fold('xp:source-job-summary', 'Abschluss und bestätigte XP-Differenzen', summaryText(summary)) : nothing,
    backup
      ? html`<p class="note">Private Sicherung: ${backup.integrity === 'ok' ? 'geprüft' : 'noch offen'} · ${number(backup.bytes)} Bytes</p>`
      : nothing,
    page.role === 'owner' && job
      ? html`<div class="acts">${button('Quellen und aktuelle Vorschau ansehen', () => openPlan(page))}${
          canRetry
            ? button('Denselben Auftrag erneut versuchen', async () => {
                await page.ask('admin-xp-reconcile-retry', { job, revision });
                await page.refresh();
              })
            : nothing
        }</div>`
      : nothing,
  );
}
