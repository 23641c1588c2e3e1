// The payment providers as they are set up, and the links for whoever gives something once.
import { html, nothing, type TemplateResult } from 'lit-html';
import {
  type PaymentProviderEntry,
  SUPPORT_LINK_LENGTH,
  SUPPORT_WAYS,
} from '../../../../shared/console/billing-actions.ts';
import { type Edit, openEdit } from '../blocks/dialogs.ts';
import { fields } from '../blocks/fields.ts';
import { note } from '../blocks/note.ts';
import { withOwnChoices } from '../blocks/own-choices.ts';
import { facts, panel } from '../blocks/panel.ts';
import { badge, sign } from '../blocks/signs.ts';
import { type Desk, rowButton } from './desk.ts';
import { editAccess, isPreview } from './edit-access.ts';

/** Whether the reader may change providers and links: only the owner may. */
const mayConfigure = ({ page, now }: Desk) =>
  page.role === 'owner' && now.canConfigure !== false && page.may('admin-billing-provider');

const linksOf = ({ now }: Desk) => now.supportPayments ?? { revision: 0, links: {} };

function editLinks(desk: Desk): Edit {
  const { page } = desk;
  const { revision, links } = linksOf(desk);
  const preview = isPreview(desk);
  const specs = Object.fromEntries(
    SUPPORT_WAYS.map((way) => [
      way,
      { label: `${way}-Beitragslink`, type: 'url', max: SUPPORT_LINK_LENGTH, readOnly: preview, wide: true as const },
    ]),
  );
  return openEdit(page, {
    heading: 'Beitragslinks bearbeiten',
    fields: () =>
      html`${note(
        'Nutze Links aus deinem eigenen Stripe- und PayPal-Konto. Stelle dort einmalige Beiträge ein. Ein leeres Feld blendet den Zahlungsweg aus.',
      )}${fields(specs, links)}${preview ? note('Im Haupt-Control-Room kannst du die Beitragslinks hinterlegen.') : nothing}`,
    ...(preview
      ? { leave: 'Schließen' }
      : {
          send: 'Beitragslinks speichern',
          async submit(data: FormData) {
            const typed = (way: (typeof SUPPORT_WAYS)[number]) => String(data.get(way)).trim();
            const supportLinks = { Stripe: typed('Stripe'), PayPal: typed('PayPal') };
            const { supportPayments } = await page.ask('admin-billing-provider', { revision, supportLinks });
            if (supportPayments) desk.take({ supportPayments });
          },
          reload: withOwnChoices(async () => ((await page.refresh()) ? () => editLinks(desk) : undefined)),
        }),
  });
}

export function contributions(desk: Desk): TemplateResult {
  const { links } = linksOf(desk);
  return panel(
    { title: 'Freiwillige Beiträge' },
    note(
      'Hinterlege öffentliche Links für einmalige Beiträge. So kannst du Stripe und PayPal unabhängig voneinander auf der Tivora-Website anbieten.',
    ),
    facts(
      SUPPORT_WAYS.map((way) => [way, links[way] ? 'Link hinterlegt' : 'Link fehlt']),
      ['Anbieter', 'Stand'],
    ),
    mayConfigure(desk)
      ? html`<div class="acts">${rowButton('Beitragslinks bearbeiten', () => editLinks(desk))}</div>`
      : nothing,
  );
}

function card(desk: Desk, provider: PaymentProviderEntry): TemplateResult {
  const { id, name, enabled = false, configured = false, mode, fingerprint, methods = [], blockers = [] } = provider;
  const state = configured ? `Konfiguriert · ${enabled ? 'aktiviert' : 'pausiert'}` : 'Zugang fehlt';
  const offered = methods.map((each) => (typeof each === 'string' ? each : (each.name ?? each.id))).join(' · ');
  return html`<article class="provider" data-health=${enabled && configured ? 'ok' : 'attention'}><h3>${sign()}${name || id}</h3>
    <p class="verdict">${state}</p>
    <p><b>${mode === 'live' ? 'Produktivbetrieb' : 'Testbetrieb'}</b> · ${fingerprint || 'Kein gespeicherter Schlüssel'}</p>
    <p class="note">${offered || 'Zahlungsarten werden durch den Anbieter bestimmt.'}</p>
    ${blockers.map((each) => html`<p>${badge(typeof each === 'string' ? each : each.message, 'attention')}</p>`)}
    ${mayConfigure(desk) ? html`<div class="acts">${rowButton('Zugang & Betriebsart verwalten', () => editAccess(desk, provider))}</div>` : nothing}</article>`;
}

export const paymentMethods = (desk: Desk): TemplateResult =>
  panel(
    { title: 'Zahlungsarten', detail: 'Verfügbarkeit je Land, Gerät, Währung und Vertragsart' },
    html`<div class="providers">${(desk.now.providers ?? []).map((provider) => card(desk, provider))}</div>`,
    note(
      'PayPal, Kreditkarte, Apple Pay, Google Pay, Klarna, Amazon Pay und weitere beim Anbieter aktivierte Verfahren erscheinen nur, wenn sie für diesen konkreten Kauf zulässig sind. Eine Logoanzeige ist keine Zahlungsbestätigung. Klarna ist nicht für alle Firmenkäufe oder Beträge verfügbar.',
    ),
  );

export const identityNote = ({ page }: Desk): TemplateResult =>
  panel(
    { title: 'Identität · sichere Prüfung' },
    note(
      'Die Identitätsprüfung startet beim unterstützten Anbieter. Alternativ kann eine berechtigte Administration einen geeigneten Nachweis prüfen und lediglich das Ergebnis samt Referenz speichern. Eine Überweisung oder ein PayPal-Konto allein bestätigt keine Identität.',
    ),
    html`<div class="acts">${rowButton('Identitätsprüfungen öffnen', () => page.go('memberships'))}</div>`,
  );
