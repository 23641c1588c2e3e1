// All settings of paid operation in one dialogue: offers and prices, who writes the invoices, countries and papers, and how
// long the books are kept.
import { html } from 'lit-html';
import {
  ADDRESS_LENGTH,
  type BillingSettings,
  COMPANY_SWITCHES,
  MOST_SEATS,
  PAYING_SWITCH,
  PILOT_SWITCH,
  PREFIX_LENGTH,
  RETENTION,
  SEAT_STEP,
  SELLER_LENGTH,
} from '../../../../shared/console/billing-actions.ts';
import { MEMBERSHIP_PRICE } from '../../../../shared/membership/memberships.ts';
import { type Edit, openEdit } from '../blocks/dialogs.ts';
import { type FieldSpecs, fields, valuesIn } from '../blocks/fields.ts';
import { note } from '../blocks/note.ts';
import { withOwnChoices } from '../blocks/own-choices.ts';
import { goOnAfterPilot } from '../blocks/resting.ts';
import { type Desk, detail } from './desk.ts';

const flag = (label: string) => ({ label, type: 'boolean' });
const textSetting = (label: string, max: number) => ({ label, type: 'text', max });
const address = (label: string) => ({ label, type: 'url', max: ADDRESS_LENGTH });
const years = (label: string, min: number) => ({ label, type: 'number', min, max: 100 });
/** A price that nobody can change here: it is shown, and sent back as it is. */
const fixed = (label: string) => ({ label, type: 'number', readOnly: true });

const OFFERS = {
  enabled: flag(PAYING_SWITCH),
  privateEnabled: flag('Private Mitgliedschaften anbieten'),
  companyEnabled: flag(COMPANY_SWITCHES.companyEnabled),
  pilotFree: flag(PILOT_SWITCH),
  companyInvoiceApproved: flag(COMPANY_SWITCHES.companyInvoiceApproved),
};
const PRICES = {
  personalMonthlyCents: fixed('Private Mitgliedschaft · Eurocent pro Monat'),
  companySeatStepCents: fixed('Gebühr je zusätzlicher Vertreterstufe · Eurocent'),
  companyMaxSeats: { label: 'Höchstens enthaltene Vertreter', type: 'number', min: 1, max: MOST_SEATS },
};
const SELLER = {
  name: textSetting('Vollständiger Unternehmensname', SELLER_LENGTH),
  address: textSetting('Straße und Hausnummer', SELLER_LENGTH),
  postal: textSetting('Postleitzahl', SELLER_LENGTH),
  city: textSetting('Ort', SELLER_LENGTH),
  country: textSetting('Ländercode (z. B. DE)', SELLER_LENGTH),
  email: { label: 'Buchhaltungs-E-Mail', type: 'email', max: SELLER_LENGTH },
  taxId: textSetting('Steuernummer', SELLER_LENGTH),
  vatId: textSetting('Umsatzsteuer-ID', SELLER_LENGTH),
};
const TAXES = {
  vatBps: { label: 'Umsatzsteuer in Basispunkten · 1900 = 19 %', type: 'number', min: 0, max: 10_000 },
  invoicePrefix: textSetting('Rechnungsnummern-Präfix', PREFIX_LENGTH),
  taxApproved: flag('Steuerbehandlung fachlich geprüft'),
};
const PAPERS = {
  allowedCountries: { ...textSetting('Zugelassene Länder · zweistellige Codes mit Komma', 500), wide: true },
  termsUrl: address('Nutzungs- / Vertragsbedingungen'),
  privacyUrl: address('Datenschutzhinweise'),
  cancellationUrl: address('Vertragskündigung'),
  withdrawalUrl: address('Widerrufsinformationen'),
  legalApproved: flag('Vertragsinformationen fachlich geprüft und freigegeben'),
};
const KEPT = {
  retentionBookYears: years('Bücher und Jahresabschlüsse · Jahre', RETENTION.retentionBookYears),
  retentionVoucherYears: years('Buchungsbelege · Jahre', RETENTION.retentionVoucherYears),
  retentionLetterYears: years('Geschäftsbriefe · Jahre', RETENTION.retentionLetterYears),
};

/** Settings for records from before a setting existed. */
const USUAL = {
  personalMonthlyCents: MEMBERSHIP_PRICE,
  companySeatStepCents: SEAT_STEP,
  companyMaxSeats: MOST_SEATS,
  vatBps: 0,
  invoicePrefix: 'TVR',
  allowedCountries: ['DE'],
  ...RETENTION,
};

const countriesIn = (typed: string) =>
  typed
    .split(',')
    .map((code) => code.trim().toUpperCase())
    .filter(Boolean);

/** The typed values, without the space around words. */
const typedIn = (specs: FieldSpecs, data: FormData) =>
  Object.fromEntries(
    Object.entries(valuesIn(specs, data)).map(([name, value]) => [
      name,
      typeof value === 'string' ? value.trim() : value,
    ]),
  );

export function settingsIn(
  data: FormData,
  shown: Pick<BillingSettings, 'personalMonthlyCents' | 'companySeatStepCents'>,
): BillingSettings {
  const { personalMonthlyCents, companySeatStepCents } = shown;
  const { allowedCountries, ...typed } = typedIn({ ...OFFERS, ...PRICES, ...TAXES, ...PAPERS, ...KEPT }, data);
  return {
    ...typed,
    personalMonthlyCents,
    companySeatStepCents,
    seller: typedIn(SELLER, data),
    allowedCountries: countriesIn(String(allowedCountries)),
  } as unknown as BillingSettings;
}

export function editSettings(desk: Desk): Edit {
  const { page, now } = desk;
  const { revision = 0, ...known } = now.settings ?? {};
  const settings = { ...USUAL, ...known };
  const fieldValues = { ...settings, allowedCountries: settings.allowedCountries.join(', ') };
  const pilotFree = { ...OFFERS.pilotFree, note: settings.pilotFree && goOnAfterPilot(now.restingInPilot) };
  const offers = { ...OFFERS, pilotFree };
  return openEdit(page, {
    heading: 'Mitgliedschaften · Tarife, Betrieb & Buchhaltung',
    className: 'wide billing-settings',
    fields: () => html`${detail(
      'Betrieb & Tarif',
      html`<div class="halves">${fields(offers, fieldValues)}${fields(PRICES, fieldValues)}</div>${note(
        'Der aktuelle beschlossene Privatpreis ist 1,38 Euro. Unternehmenskontingente verwenden volle 1.000-Euro-Stufen, höchstens zehn Accounts. Aktivierung ist erst mit vollständiger Anbieter-, Rechts- und Steuerkonfiguration möglich.',
      )}`,
      true,
    )}
      ${detail('Rechnungssteller & Steuer', html`${fields(SELLER, settings.seller ?? {})}${fields(TAXES, fieldValues)}`)}
      ${detail('Länder, Vertragsinformationen & Freigabe', fields(PAPERS, fieldValues))}
      ${detail(
        'Aufbewahrung & Buchführungsunterlagen',
        html`${fields(KEPT, fieldValues)}${note(
          'Die eingestellten Mindestfristen beginnen mit dem Ende des betreffenden Kalenderjahres. Längere gesetzliche oder verfahrensbedingte Fristen bleiben zu beachten. Diese Steuerung löscht keine Belege oder Buchungen automatisch; eine Änderung verkürzt keine bereits bestehenden Aufbewahrungspflichten.',
        )}`,
      )}`,
    send: 'Einstellungen speichern',
    async submit(data) {
      await page.ask('admin-billing-settings', { revision, settings: settingsIn(data, settings) });
      await page.refresh();
    },
    conflict: 'Nichts wurde überschrieben.',
    reload: withOwnChoices(async () => ((await page.refresh()) ? () => editSettings(desk) : undefined)),
  });
}
