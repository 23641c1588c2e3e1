// The key of each function: whether there is one, and the way to change it. None is ever shown.
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { AiOverview, ApiCredentialSlot } from '../../../../shared/console/ai-actions.ts';
import { NONE, toTheMinute } from '../../../../shared/console/formats.ts';
import { note } from '../blocks/note.ts';
import { facts, fold, panel } from '../blocks/panel.ts';
import { press } from '../blocks/press.ts';
import type { Page } from '../page.ts';
import { credentialConfigure } from './edit-credential.ts';

export function credentialOverview(page: Page, credentials: AiOverview['credentials']): unknown {
  if (!credentials) return nothing;
  // Hosts outside may leave the list out.
  const slots: readonly ApiCredentialSlot[] | undefined = credentials.slots;

  const entry = (slot: ApiCredentialSlot): TemplateResult => {
    const { id, name, configured, projectLabel, fingerprint, updatedAt, testNote, unused } = slot;
    const missing = unused ? 'Noch nicht eingerichtet' : 'Eigener Projektschlüssel erforderlich';
    return html`<section class="entry" data-health=${configured || unused ? 'ok' : 'attention'}><b>${name}</b>
      <small>${projectLabel || 'OpenAI-Projekt noch nicht bezeichnet'}</small>
      <span class="state">${configured ? '✓ Eigenständig eingerichtet' : missing}</span>
      ${fold(
        `slot-${id}`,
        'Zugang und Prüfnachweise',
        facts(
          [
            ['Prüfkennung', fingerprint || NONE],
            ['Zuletzt geändert', toTheMinute(updatedAt)],
            ['Prüfung', testNote || NONE],
          ],
          ['Eigenschaft', 'Stand'],
          'one',
        ),
      )}
      ${
        page.may('admin-ai-credential-save')
          ? html`<button type="button" class="btn ${configured || unused ? 'line' : 'soft'} small"
              @click=${press(page, () => credentialConfigure(page, slot))}>${configured ? 'Schlüssel verwalten' : 'Projektschlüssel eintragen'}</button>`
          : nothing
      }</section>`;
  };

  return panel(
    {
      title: 'API-Zugänge je KI-Funktion',
      detail: 'Eigene Schlüssel · getrennte Nutzung und austauschbare Zugänge',
      health: slots?.every(({ configured, unused }) => configured || unused) ? 'ok' : 'attention',
    },
    note(credentials.note),
    html`<div class="rows slots">${repeat(slots ?? [], ({ id }) => id, entry)}</div>`,
  );
}
