// Whether everything is set up for real money, and what is missing.
import { html, nothing, type TemplateResult } from 'lit-html';
import { note } from '../blocks/note.ts';
import { panel } from '../blocks/panel.ts';
import { type Desk, rowButton } from './desk.ts';

export function readiness(desk: Desk): TemplateResult {
  const { page, now } = desk;
  const { ready = false, blockers = [] } = now.readiness ?? {};
  const words = (each: (typeof blockers)[number]) =>
    typeof each === 'string' ? each : (each.message ?? each.code ?? 'Prüfung offen');
  const edit = async () => (await import('./edit-settings.ts')).editSettings(desk);
  return panel(
    {
      title: ready ? 'Zahlungsbetrieb bereit' : 'Einrichtung abschließen',
      detail: now.ready ? 'Serverstand bestätigt' : 'Verfügbarkeit prüfen',
      health: ready ? 'ok' : 'attention',
    },
    now.pendingRelease
      ? note(
          'Die vollständige Mitgliedschaftsverwaltung wird mit der vorbereiteten Softwareversion verfügbar. Die veröffentlichte Datenbank wird durch diesen Aufruf nicht geändert.',
        )
      : nothing,
    blockers.length > 0
      ? html`<ul class="missing">${blockers.map((each) => html`<li>${words(each)}</li>`)}</ul>`
      : note(
          'Die Einrichtung ist bestätigt. Die tatsächlich angebotenen Zahlungsarten bestimmt der Anbieter für das jeweilige Land, Gerät und Abo.',
        ),
    page.may('admin-billing-settings')
      ? html`<div class="acts">${rowButton('Tarif, Rechnungssteller & Freigaben einstellen', edit)}</div>`
      : nothing,
  );
}
