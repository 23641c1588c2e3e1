// How institutions pay for the people who speak for them, and what that costs.
import { html, nothing, type TemplateResult } from 'lit-html';
import { COMPANY_PRICES, COMPANY_SWITCHES, MOST_SEATS, SEAT_STEP } from '../../../../shared/console/billing-actions.ts';
import {
  MOST_CAP_CENTS,
  MOST_EMPLOYEE_CENTS,
  type OrganizationsActions,
} from '../../../../shared/console/organizations-actions.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { type Edit, openEdit } from '../blocks/dialogs.ts';
import { fields, valuesIn } from '../blocks/fields.ts';
import { note } from '../blocks/note.ts';
import { withOwnChoices } from '../blocks/own-choices.ts';
import { facts, panel } from '../blocks/panel.ts';
import { press } from '../blocks/press.ts';
import { goOnAfterPilot } from '../blocks/resting.ts';
import { num, table } from '../blocks/table.ts';
import type { Page } from '../page.ts';
import { money } from './amounts.ts';
import { type Desk, rowButton } from './desk.ts';

const TARIFF = {
  baseEmployeeCents: {
    label: COMPANY_PRICES.baseEmployeeCents,
    type: 'number',
    min: 0,
    max: MOST_EMPLOYEE_CENTS,
  },
  baseCapCents: { label: COMPANY_PRICES.baseCapCents, type: 'number', min: 0, max: MOST_CAP_CENTS },
  registrationEnabled: { label: 'Neue Institutionsregistrierungen erlauben', type: 'boolean' },
  pilotFree: { label: 'Kostenlosen Pilotbetrieb fortsetzen', type: 'boolean' },
  tariffApproved: { label: 'Diesen Unternehmenstarif ausdrücklich freigeben', type: 'boolean' },
  billingEnabled: { label: COMPANY_SWITCHES.billingEnabled, type: 'boolean' },
} as const;

type Institutions = OrganizationsActions['admin-organizations']['out'];

/** Loads the newest settings, and gives a function that opens the dialogue with them. */
async function loadTariff(page: Page): Promise<() => Edit> {
  const found = await page.ask('admin-organizations', {});
  const { pendingRelease, pendingMessage } = found;
  if (pendingRelease) {
    throw UserError.of(
      pendingMessage || 'Die Institutionsverwaltung wird erst nach regulärer Veröffentlichung eingerichtet.',
    );
  }
  return () => editTariff(page, found);
}

function editTariff(page: Page, { settings = {}, restingInPilot }: Institutions): Edit {
  const { revision = 0, ...values } = settings;
  const pilotFree = { ...TARIFF.pilotFree, note: values.pilotFree && goOnAfterPilot(restingInPilot) };
  return openEdit(page, {
    heading: 'Unternehmenstarif & Registrierung',
    fields: () =>
      html`${fields({ ...TARIFF, pilotFree }, values)}${note(
        'Die Abrechnung lässt sich erst nach vollständiger Einrichtung und Freigabe im Finanzbereich aktivieren. Die Vertreterregel bleibt: je volle 1.000 Euro bestätigter Monatsgebühr ein Account, höchstens zehn; ein verantwortlicher Grundzugang bleibt bestehen. Für zusätzliche Vertreter gibt es keinen separaten erfundenen Preis.',
      )}`,
    send: 'Unternehmenstarif speichern',
    async submit(data) {
      const typed = valuesIn(TARIFF, data) as Record<keyof typeof TARIFF, never>;
      await page.ask('admin-organizations-settings', { revision, additionalRepresentativeCents: null, ...typed });
      await page.refresh();
    },
    reload: withOwnChoices(() => loadTariff(page)),
  });
}

export function company(desk: Desk): TemplateResult {
  const { page, now } = desk;
  const { companySeatStepCents = SEAT_STEP, companyMaxSeats = MOST_SEATS, pilotFree = false } = now.settings ?? {};
  const rows = (now.organizations ?? []).map(
    ({ name, paidMonthlyCents = 0, seatLimit = 1, representatives = 0 }, at) => ({
      key: `${at} ${name}`,
      cells: [html`<b>${name}</b>`, money(paidMonthlyCents), seatLimit, representatives],
    }),
  );
  return panel(
    { title: 'Unternehmen · Kontingente & Gebühren', detail: 'Persönliche Vertreter bleiben nachvollziehbar' },
    facts(
      [
        ['Bezahlte monatliche Gebühr je Vertreterstufe', money(companySeatStepCents)],
        ['Höchstens enthaltene Vertreter', companyMaxSeats],
        ['1.000 € / Monat', '1 Account'],
        ['2.000 € / Monat', '2 Accounts'],
        ['10.000 € / Monat', '10 Accounts'],
        ['Kostenloser Pilot', pilotFree ? 'Aktiv · keine Belastung' : 'Beendet'],
        ['Bereits vorhandene Vertreter', 'Bleiben erhalten; neue Einladungen beachten das bestätigte Kontingent'],
      ],
      ['Regel', 'Wert'],
    ),
    note(
      'Angefangene 1.000-Euro-Stufen werden nicht aufgerundet. Im kostenlosen Pilot und unterhalb der ersten Stufe bleibt ein verantwortlicher Zugang möglich. Mitarbeiter erhalten keine gemeinsamen Passwörter.',
    ),
    html`<div class="acts">${
      page.mayOpen('organizations')
        ? rowButton('Institutionen & persönliche Vertreter verwalten', () => page.go('organizations'))
        : nothing
    }${
      page.may('admin-organizations-settings')
        ? html`<button type="button" class="btn line small" @click=${press(page, async () => (await loadTariff(page))())}>Unternehmenstarif & Registrierung einstellen</button>`
        : nothing
    }</div>`,
    rows.length > 0
      ? table(
          ['Institution', num('Bestätigte Monatsgebühr'), num('Enthaltene Vertreter'), num('Aktive Vertreter')],
          rows,
          { look: 'edge' },
        )
      : nothing,
  );
}
