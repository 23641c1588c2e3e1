// The preview of a message, exactly as the server has it. Only here a message is sent, once for each confirmation.
import { html, nothing } from 'lit-html';
import { counted } from '../../../../shared/console/formats.ts';
import type { OperatorMessagePreview } from '../../../../shared/console/messages-actions.ts';
import type { Words } from '../../../../shared/support/service-messages.ts';
import { openEdit } from '../blocks/dialogs.ts';
import type { Page } from '../page.ts';
import { ACTIONS, ALL_RECEIVERS, platformsOf, SEVERITIES } from './words.ts';

function previewContent({ preview, receivers = [], knownCompatibleSessions = 0, notice }: OperatorMessagePreview) {
  const { targets, severity, ttl, action, texts } = preview;
  const { mode, userIds, minVersion, maxVersion } = targets;
  const whom = mode === 'all' ? ALL_RECEIVERS : counted(userIds.length, 'ausgewähltes Konto', 'ausgewählte Konten');
  const rest = userIds.length - receivers.length;
  const more = rest > 0 ? ` und ${counted(rest, 'weiteres', 'weitere')}` : '';
  const term = (name: string, value: string) => html`<p><span>${name}:</span> ${value}</p>`;
  return html`<div class="reach"><p>${whom}${receivers.length > 0 ? html`<br><b>${receivers.join(', ')}</b>${more}` : nothing}</p>
      <p><b>${knownCompatibleSessions.toLocaleString('de-DE')}</b> <span>bekannte passende Meldungssitzungen · keine Anzeige bestätigt</span></p></div>
    <div class="terms">${term('Meldungsstufe', SEVERITIES[severity])}${term('Plattformen', platformsOf(targets.platforms).join(', '))}${term(
      'Versionsbereich',
      `${minVersion ?? 'offen'} bis ${maxVersion ?? 'offen'}`,
    )}${term('Gültigkeit', `${ttl / 3600} Stunden ab Bereitstellung`)}${term('Feste Aktion', ACTIONS[action.kind])}</div>
    <div class="both">${Object.entries(texts as Readonly<Record<string, Words>>).map(
      ([language, { title, body }]) =>
        html`<section class="quoted" lang=${language}><span class="eyebrow">${language.toUpperCase()}</span><h3>${title}</h3><p>${body}</p></section>`,
    )}</div>
    <p class="note">${notice}</p>`;
}

/** Opens the preview, or fails where there is nothing to show. `whenSent` hears that the message is out. */
export async function openPreview(
  page: Page,
  { id, revision }: { readonly id: string; readonly revision: number },
  whenSent: (id: string) => void,
): Promise<void> {
  const reply = await page.ask('admin-operator-messages-preview', { id, revision });
  const dialog = openEdit(page, {
    heading: 'Meldung vor dem Bereitstellen prüfen',
    className: 'wide going-out',
    fields: () => previewContent(reply),
    send: 'Genau diese Meldung bereitstellen',
    leave: 'Zurück',
    async submit() {
      const { digest, preview } = reply;
      await page.ask('admin-operator-messages-send', { id, revision: preview.revision, digest, confirmed: true });
      whenSent(id);
    },
    conflict: 'Geh dafür zurück, und öffne die Versandvorschau neu; es wurde nichts gesendet.',
  });
  dialog.signal.addEventListener('abort', () => void page.refresh());
}
