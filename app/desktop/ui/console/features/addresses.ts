// Proposals for postal addresses: whether they are asked for, with which key, and how often.
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import {
  ADDRESS_KEY_LENGTH,
  type AddressSuggestionSettings,
  MOST_ADDRESS_REQUESTS,
} from '../../../../shared/console/features-actions.ts';
import { tick } from '../blocks/fields.ts';
import { inlineForm } from '../blocks/inline-form.ts';
import { panel } from '../blocks/panel.ts';
import { type Open, view } from '../page.ts';

const STORED = 'Schlüssel vorhanden · leer lassen zum Beibehalten';

export const open: Open = (page) => {
  const form = inlineForm(page, {
    fields: ({ enabled, configured, monthlyLimit }: AddressSuggestionSettings) =>
      html`<p class="note">Vorbereitet und zunächst aus. Die manuelle Adresseingabe funktioniert weiter. Erst nach deiner Aktivierung und der Zustimmung im Adressfeld werden Anfragen an Google gesendet.</p>
        <div class="fields two"><label class="field"><span>Google Places API (New) · Schlüssel</span><input class="input" type="password" name="key"
            maxlength=${ADDRESS_KEY_LENGTH} autocomplete="new-password" placeholder=${configured ? STORED : 'Noch kein Schlüssel hinterlegt'}></label>
          <label class="field"><span>Maximale Provideranfragen pro Monat</span><input class="input" type="number" name="monthlyLimit" min="1"
            max=${MOST_ADDRESS_REQUESTS} step="1" .defaultValue=${live(String(monthlyLimit))}></label></div>
        ${tick({ name: 'enabled', label: 'Adressvorschläge einschalten', value: enabled })}
        <p class="note">Später erforderlich: Google-Cloud-Projekt mit Abrechnung, Places API (New), auf diese API und den Server beschränkter Schlüssel. Das Anfragelimit ist kein Euro-Budget. Vorschläge und Adressdetails verbrauchen jeweils eine Anfrage.</p>`,
    submit: (data, { enabled, monthlyLimit }) =>
      page.ask('admin-address-save', {
        enabled: data.has('enabled'),
        key: String(data.get('key') ?? ''),
        monthlyLimit: Number(data.get('monthlyLimit')),
        seen: { enabled, monthlyLimit },
      }),
    send: 'Einstellung speichern',
    saved: 'Einstellung gespeichert.',
    conflict: '',
    keepsSecrets: true,
  });
  return view({
    load: () => page.ask('admin-address', {}),
    draw: (settings) =>
      panel(
        { title: 'Google-Adressvorschläge', detail: settings.enabled ? 'Aktiv' : 'Ausgeschaltet' },
        html`<div class="addresses">${form(settings)}</div>`,
      ),
  });
};
