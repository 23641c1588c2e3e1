// How the service reaches a payment provider. Keys go one way only: typed, sent, and gone from here.
import { html, nothing } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { MAKER_HOST } from '../../../../shared/build-settings.ts';
import {
  CREDENTIAL_LENGTH,
  type Mode,
  type PaymentProviderEntry,
  type Provider,
  type ProviderModeState,
} from '../../../../shared/console/billing-actions.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { forgetSecrets } from '../blocks/attempt.ts';
import { openEdit, openReading } from '../blocks/dialogs.ts';
import { pick } from '../blocks/fields.ts';
import { note } from '../blocks/note.ts';
import { host } from '../host.ts';
import type { Desk } from './desk.ts';

const MODES: Readonly<Record<Mode, string>> = { test: 'Testbetrieb', live: 'Produktivbetrieb' };
const PAYPAL = {
  clientId: 'Client-ID',
  clientSecret: 'Client-Secret',
  webhookId: 'Webhook-ID',
  planId: 'Plan-ID für 1,38-Euro-Mitgliedschaft',
};
const STRIPE = {
  secretKey: 'Geheimer API-Schlüssel',
  webhookSecret: 'Signaturgeheimnis · Zahlungen',
  identityWebhookSecret: 'Signaturgeheimnis · Identitätsprüfung (optional)',
  paymentMethodConfiguration: 'Zahlungsartenkonfiguration (optional)',
};

/** Whether this console is a preview: it only shows, and saves nothing. */
export const isPreview = ({ now }: Desk): boolean => host.preview || now.configurationContext === 'preview';

function stateIn(provider: PaymentProviderEntry, mode: Mode): ProviderModeState | undefined {
  const { modes, mode: current = 'test', enabled = false, configured = false, revision, activeRevision = 0 } = provider;
  if (modes) return modes[mode];
  return mode === current ? { enabled, configured, revision: revision ?? activeRevision } : undefined;
}

function pointToMain({ page }: Desk, heading: string): void {
  openReading(page, {
    heading,
    load: async () => ({}),
    body: () => html`<p>Zahlungszugänge können ausschließlich vom Inhaber im geschützten Haupt-Control-Room geändert werden. Die Vorschau löst keine Zahlung und keine Aktivierung aus.</p>
      <p><a class="link" href="https://${MAKER_HOST}/control-room/#payments" target="_blank" rel="noopener noreferrer">Zahlungsanbieter im Haupt-Control-Room öffnen</a></p>`,
  });
}

export function editAccess(desk: Desk, provider: PaymentProviderEntry): void {
  const { page } = desk;
  const { id, name, activeRevision = 0 } = provider;
  const heading = `${name || id} · geschützter Zugang`;
  if (page.role !== 'owner' || isPreview(desk)) return void pointToMain(desk, heading);
  const keys = id === 'paypal' ? PAYPAL : STRIPE;
  let mode: Mode = provider.mode ?? 'test';
  let unknown = false;

  const reload = async (close: () => void) => {
    close();
    await page.refresh();
  };
  const edit = openEdit(page, {
    heading,
    fields() {
      const state = stateIn(provider, mode);
      const placeholder = state?.configured
        ? 'Gespeicherten Wert dieser Betriebsart beibehalten'
        : 'Noch nicht hinterlegt';
      const choose = ({ target }: Event) => {
        mode = (target as HTMLSelectElement).value as Mode;
        forgetSecrets(edit.element);
        const tick = edit.element.querySelector<HTMLInputElement>('[name=enabled]');
        if (tick) tick.checked = stateIn(provider, mode)?.enabled === true;
        edit.redraw();
      };
      return html`<div @change=${(event: Event) => (event.target as Element).matches('select') && choose(event)}>${pick(
        {
          name: 'mode',
          label: 'Betriebsart',
          options: MODES,
          value: provider.mode ?? 'test',
        },
      )}</div>
        <label class="check"><input type="checkbox" name="enabled" .defaultChecked=${live(state?.enabled === true)}><span>Anbieter aktivieren</span></label>
        <p>${MODES[mode]} · ${state?.configured ? 'Zugang vorhanden' : 'Zugang noch nicht vollständig'} · Änderungsstand ${state?.revision ?? 'unbekannt'}</p>
        ${note(
          'Schlüssel bleiben ausschließlich im privaten Serverbereich und werden niemals wieder im Browser angezeigt. Leere Felder behalten die Werte der gewählten Betriebsart. Speichern führt keinen Verbindungstest und keine Zahlung aus.',
        )}
        ${Object.entries(keys).map(
          ([
            key,
            label,
          ]) => html`<label class="field"><span>${label}</span><input class="input" type="password" name=${key}
            autocomplete="new-password" spellcheck="false" maxlength=${CREDENTIAL_LENGTH} placeholder=${placeholder}></label>`,
        )}`;
    },
    send: 'Zugang sicher speichern',
    async submit(data) {
      const state = stateIn(provider, mode);
      unknown = !state;
      if (!state) throw UserError.of('Bitte den aktuellen Stand laden, bevor du die Betriebsart wechselst.');
      const typed = Object.keys(keys).map((key) => [key, String(data.get(key) ?? '').trim()] as const);
      await page.ask('admin-billing-provider', {
        provider: id as Provider,
        revision: state.revision,
        activeRevision,
        mode,
        enabled: data.has('enabled'),
        credentials: Object.fromEntries(typed.filter(([, value]) => value)),
      });
      await page.refresh();
    },
    conflict: 'Kein automatisches Überschreiben. Bitte den aktuellen Stand laden.',
    reload: { label: 'Aktuellen Stand laden', run: ({ close }) => reload(close) },
    more: ({ close }) =>
      unknown
        ? html`<button type="button" class="btn line" @click=${() => reload(close)}>Aktuellen Stand laden</button>`
        : nothing,
  });
}
