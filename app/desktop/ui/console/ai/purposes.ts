// What each purpose has used here, side by side. What the provider charges is no figure of ours.
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { AiPurpose, ApiCredentialSlot, PurposeAccounting } from '../../../../shared/console/ai-actions.ts';
import { toTheMinute } from '../../../../shared/console/formats.ts';
import { muted, note } from '../blocks/note.ts';
import { fold, panel } from '../blocks/panel.ts';
import { press } from '../blocks/press.ts';
import { table } from '../blocks/table.ts';
import type { Page } from '../page.ts';
import { credentialConfigure } from './edit-credential.ts';
import { high, measured, outside } from './words.ts';

function usageOf({ id, localUsage }: AiPurpose): readonly [used: string, left: string] {
  if (!localUsage) return ['Nicht gemessen', 'Nicht gemessen'];
  const { used, remaining, usedSeconds, remainingSeconds } = localUsage;
  return id === 'help-voice'
    ? [`${measured(usedSeconds)} Audiosekunden`, `${measured(remainingSeconds)} Audiosekunden`]
    : [`${measured(used)} Aufrufversuche`, `${measured(remaining)} Aufrufversuche`];
}

export function purposeAccounting(
  page: Page,
  accounting: PurposeAccounting | undefined,
  slots: readonly ApiCredentialSlot[] = [],
): unknown {
  if (!accounting) return nothing;
  const { purposes, costsApi } = accounting;

  function card(purpose: AiPurpose): TemplateResult {
    const { id, name, projectLabel, configured, model, observedAt, credentialUpdatedAt, usageMeaning } = purpose;
    const [used, left] = usageOf(purpose);
    const manage = () => {
      const slot = slots.find((each) => each.id === id);
      if (slot) credentialConfigure(page, slot);
    };
    const rows = {
      Zugang: configured ? 'Eigenständig eingerichtet' : high('Nicht eingerichtet'),
      Modell: model || 'Nicht eingerichtet',
      'Lokaler Tagesverbrauch': used,
      'Lokal verbleibend': left,
      'Tatsächliche Providerkosten': muted('Nicht angebunden · kein Betrag gemessen'),
      'Provider-Guthaben': muted('Nicht verfügbar · kein Guthaben abgeleitet'),
      'Lokaler Abruf': toTheMinute(observedAt),
      'Zugang zuletzt geändert': toTheMinute(credentialUpdatedAt),
    };
    return html`<section class="purpose" id="ai-purpose-${id}"><h3>${name}</h3>
      <small>${projectLabel || 'Eigenes OpenAI-Projekt noch nicht bezeichnet'}</small>
      ${table(
        ['Nachweis', 'Wert'],
        Object.entries(rows).map(([key, value]) => ({ key, cells: [key, value] })),
        { label: name },
      )}
      <small class="meaning">${usageMeaning}</small>
      ${fold(
        `costs-${id}`,
        'Messgrenzen und Abrechnungszugang',
        html`${note(costsApi.note)}${note(costsApi.requires)}${note(
          outside(purpose.dashboardUrl, 'Tatsächliche Nutzung im OpenAI-Dashboard prüfen'),
        )}`,
      )}
      ${
        page.may('admin-ai-credential-save')
          ? html`<button type="button" class="btn quiet small" @click=${press(page, manage)}>Zugang für diesen Zweck verwalten</button>`
          : nothing
      }</section>`;
  }

  return panel(
    {
      title: 'KI-Kosten & Nutzung je Zweck',
      detail: 'Lokale Kontingente und tatsächliche Providerabrechnung getrennt',
      health: 'ok',
      page: 'ai',
    },
    html`<div class="purposes">${repeat(purposes, ({ id }) => id, card)}</div>`,
    note(
      html`Ein Aufruf dieser Übersicht startet weder einen Providerabruf noch einen kostenpflichtigen Test.
        ${outside(costsApi.documentation, 'Offizielle Dokumentation des OpenAI-Kosten-Endpunkts')}`,
    ),
  );
}
