// How much room the server and the owner's PC have left, what fills it, and which backups there are.
import { html, nothing, type TemplateResult } from 'lit-html';
import { percent } from '../../../../shared/console/formats.ts';
import { present } from '../../../../shared/console/present.ts';
import type { StorageReport } from '../../../../shared/console/storage-actions.ts';
import { type StorageStanding, standingOf } from '../../../../shared/console/storage-standing.ts';
import { note } from '../blocks/note.ts';
import { panel, row, sheet } from '../blocks/panel.ts';
import { table } from '../blocks/table.ts';
import { cockpit } from '../cockpit/cockpit.ts';
import { host, isOnWeb } from '../host.ts';
import { type Open, type Page, view } from '../page.ts';
import { inventory } from './inventory.ts';
import { mirrorView } from './mirror.ts';
import { openProtected, toDevelopment } from './parts.ts';
import { databases, measured, space, spent } from './space.ts';
import { systemBackup } from './system-backup.ts';

const REAL = 'Echte Sicherungen im geschützten Control Room öffnen';

function contextPanel(page: Page, { context }: StorageReport, { preview, fresh }: StorageStanding): TemplateResult {
  const health = preview || !fresh ? 'attention' : 'ok';
  if (!preview) {
    const detail = context.note || 'Bestand aus dem privaten Speicher dieses Servers.';
    return panel({ title: 'Speicher · echter Betrieb', detail, health });
  }
  return panel(
    { title: 'Vorschau-Speicher · getrennte Testumgebung', health },
    note(
      'Diese Werte gehören nur zur isolierten Arbeitsvorschau. Null Test-Sicherungen bedeutet nicht, dass deine echten Sicherungen fehlen.',
    ),
    isOnWeb()
      ? html`<a class="btn line small" href="/control-room/#storage" target="_blank" rel="noopener noreferrer">${REAL}</a>`
      : html`<button type="button" class="btn line small" @click=${openProtected(page, 'storage')}>${REAL}</button>`,
  );
}

function retentionPanel(page: Page, { retention, recovery, thresholds }: StorageReport, { fresh }: StorageStanding) {
  const { warningFreePercent, criticalFreePercent } = thresholds;
  return panel(
    { title: 'Aufbewahrung & Wiederaufbau', health: fresh ? 'ok' : 'attention' },
    table(
      ['Bereich', 'Aktuelle Regel'],
      retention.items.map(({ kind, policy }) => ({ key: kind, cells: [kind, policy] })),
      { look: 'words' },
    ),
    [retention.note, recovery.note].filter(Boolean).map((text) => note(text)),
    note(
      `Speicherwarnungen: orange bei höchstens ${percent(warningFreePercent)} frei, rot bei höchstens ${percent(criticalFreePercent)} frei. Veraltete lokale Meldungen werden als nicht aktuell markiert.`,
    ),
    toDevelopment(page, 'Arbeitsstand wiederherstellen oder unterbrochene Veröffentlichung fortsetzen →'),
  );
}

export const open: Open = (page) =>
  view({
    load: () => page.ask('admin-storage', {}),
    draw(report) {
      const standing = standingOf(report, present(), host.preview);
      const { preview } = standing;
      const { systemBackup: backup, localMirror: mirror } = report;
      const copies = [
        backup && systemBackup(page, backup, preview),
        mirror && mirrorView(page, mirror, backup?.jobs ?? [], preview),
      ].filter((part) => part !== undefined);
      return html`<div class="with-brief"><div class="brief">${cockpit(page, report)}</div>${sheet(
        contextPanel(page, report, standing),
        copies.length > 0 ? row(copies) : nothing,
        space(report, standing),
        measured(report, standing),
        spent(report, standing),
        databases(report, standing),
        inventory(page, report, standing),
        retentionPanel(page, report, standing),
      )}</div>`;
    },
  });
