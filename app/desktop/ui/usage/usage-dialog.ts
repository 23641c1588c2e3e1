// "Freiwillige Nutzungsstatistik": whether there is one, and what it may know.
import { html } from 'lit-html';
import { type OpenForm, openForm } from '../../../page/kit/form.ts';
import { icon } from '../../../page/kit/icon.ts';
import { t, tAny } from '../../../page/texts.ts';
import { USAGE_DIMENSIONS, USAGE_GROUPS, type UsageDimension } from '../../../shared/usage/usage.ts';
import { closeWithAccount } from '../ground/close-with-account.ts';
import { onState } from '../ground/state.ts';
import { usage } from './own-usage.ts';

const LABELS: Readonly<Record<UsageDimension, () => string>> = {
  age: () => t('Altersgruppe'),
  gender: () => t('Geschlecht'),
  tenure: () => t('Wie lange nutzt du Tivora?'),
};
/** The names stand in the order of their values. Those made of figures are the same in every language. */
const NAMES: Readonly<Record<UsageDimension, readonly string[]>> = {
  age: ['Keine Angabe', 'Unter 18', '18–29', '30–44', '45–59', '60+'],
  gender: ['Keine Angabe', 'Weiblich', 'Männlich', 'Divers'],
  tenure: ['Keine Angabe', 'Weniger als einen Monat', '1–11 Monate', '1–2 Jahre', 'Länger als zwei Jahre'],
};

export function openUsage(): void {
  const whose = usage.owner();
  const before = usage.consent();
  const groups = usage.groups();
  const choice = (dimension: UsageDimension) => html`<label class="field">
    <span>${t('{label} (freiwillig)', { label: LABELS[dimension]() })}</span>
    <span class="pick wide"><select name=${dimension}>${USAGE_GROUPS[dimension].map(
      (value, index) =>
        html`<option value=${value} ?selected=${value === groups[dimension]}>${tAny(NAMES[dimension][index] ?? value)}</option>`,
    )}</select>${icon('open', 's')}</span></label>`;

  const form: OpenForm = openForm({
    heading: t('Freiwillige Nutzungsstatistik'),
    className: 'usage',
    send: t('Auswahl speichern'),
    fields:
      () => html`<p class="note">${t('Hilf uns zu verstehen, welche Bereiche genutzt werden. Wir speichern monatliche Summen aktiver Minuten und freiwillige Altersgruppen, Geschlechtsangaben und Mitgliedsdauer. Vorhandene eigene Kontoangaben belegen die passenden Gruppen vor; deine gespeicherte Auswahl hat Vorrang. Keine Nachrichten, besuchten Webseiten oder Kontokennung in der Statistik. Die Verbindung übermittelt technisch deine IP-Adresse; Sicherheitsprotokolle werden getrennt geführt. Du kannst jederzeit ausschalten.')}</p>
      <label class="check"><input type="checkbox" name="enabled" ?checked=${before.enabled}><span>${t('Nutzungsstatistik erlauben')}</span></label>
      ${USAGE_DIMENSIONS.map(choice)}`,
    more: ({ close }) => html`<button type="button" class="btn quiet out" @click=${close}>${t('Schließen')}</button>`,
    async submit(data) {
      if (usage.owner() !== whose) {
        return { ok: false, error: t('Das Konto wurde gewechselt. Bitte erneut öffnen.') };
      }
      // Another window may have changed what was left as it was here.
      const now = usage.consent();
      const { month = '', reported } = now;
      const enabled = data.has('enabled');
      // What only follows from the account goes on following it: nobody stays a newcomer for ever.
      const stated = USAGE_DIMENSIONS.map((dimension) => {
        const chosen = String(data.get(dimension));
        return [dimension, chosen === groups[dimension] ? now[dimension] : chosen] as const;
      }).filter(([, value]) => value !== undefined);
      await usage.store(whose, {
        enabled: enabled === before.enabled ? now.enabled : enabled,
        ...Object.fromEntries(stated),
        month,
        ...(reported ? { reported } : {}),
      });
      return { ok: true };
    },
  });
  closeWithAccount(form);
  onState(() => usage.owner() !== whose && form.close(), form.signal);
}
