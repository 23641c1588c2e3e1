// What owners set about money: one record for offers, prices and papers, which the service follows at once. Two forms of
// the console change it, each its own fields.
import {
  array,
  boolean,
  check,
  type InferOutput,
  literal,
  maxLength,
  object,
  pipe,
  readonly,
  regex,
  rfcEmail,
  string,
  transform,
  trim,
  union,
} from 'valibot';
import {
  ADDRESS_LENGTH,
  MOST_SEATS,
  PREFIX_LENGTH,
  RETENTION,
  SEAT_STEP,
  SELLER_LENGTH,
} from '../../app/shared/console/billing-actions.ts';
import { MOST_CAP_CENTS, MOST_EMPLOYEE_CENTS } from '../../app/shared/console/organizations-actions.ts';
import { MEMBERSHIP_PRICE } from '../../app/shared/membership/memberships.ts';
import { text, whole } from '../schemas.ts';
import type { Setting, Settings } from '../settings.ts';

/** An address that stands on public pages. */
export const publicAddress = (length: number) =>
  pipe(
    string(),
    trim(),
    maxLength(length),
    check((text) => {
      const url = URL.parse(text);
      return text === '' || (url?.protocol === 'https:' && !url.username && !url.password);
    }, 'Bitte nur Adressen eintragen, die mit https:// beginnen.'),
  );
const years = (least: number) => whole(least, 100);

const line = text(SELLER_LENGTH);
const seller = object({
  name: line,
  address: line,
  postal: line,
  city: line,
  // The country is written as invoices print it.
  country: pipe(
    line,
    transform((code) => (/^[a-z]{2}$/i.test(code) ? code.toUpperCase() : code)),
  ),
  email: union([literal(''), pipe(line, rfcEmail())], 'Bitte eine gültige Buchhaltungs-E-Mail eintragen.'),
  taxId: line,
  vatId: line,
});

/** The fields as the form about offers and papers sends them. */
export const BILLING_FIELDS = {
  enabled: boolean(),
  privateEnabled: boolean(),
  companyEnabled: boolean(),
  pilotFree: boolean(),
  companyInvoiceApproved: boolean(),
  personalMonthlyCents: whole(MEMBERSHIP_PRICE, MEMBERSHIP_PRICE),
  companySeatStepCents: whole(SEAT_STEP, SEAT_STEP),
  companyMaxSeats: whole(1, MOST_SEATS),
  seller,
  vatBps: whole(0, 10_000),
  taxApproved: boolean(),
  invoicePrefix: text(PREFIX_LENGTH),
  allowedCountries: pipe(
    array(pipe(string(), regex(/^[A-Z]{2}$/, 'Ländercodes haben zwei Buchstaben, zum Beispiel DE.'))),
    maxLength(250),
    readonly(),
  ),
  termsUrl: publicAddress(ADDRESS_LENGTH),
  privacyUrl: publicAddress(ADDRESS_LENGTH),
  cancellationUrl: publicAddress(ADDRESS_LENGTH),
  withdrawalUrl: publicAddress(ADDRESS_LENGTH),
  legalApproved: boolean(),
  retentionBookYears: years(RETENTION.retentionBookYears),
  retentionVoucherYears: years(RETENTION.retentionVoucherYears),
  retentionLetterYears: years(RETENTION.retentionLetterYears),
};

/** The fields as the form about institutions sends them. */
export const TARIFF_FIELDS = {
  baseEmployeeCents: whole(0, MOST_EMPLOYEE_CENTS),
  baseCapCents: whole(0, MOST_CAP_CENTS),
  registrationEnabled: boolean(),
  pilotFree: boolean(),
  tariffApproved: boolean(),
  billingEnabled: boolean(),
};

const SCHEMA = object({ ...BILLING_FIELDS, ...TARIFF_FIELDS });
export type BillingValues = InferOutput<typeof SCHEMA>;

const START: BillingValues = {
  enabled: true,
  privateEnabled: true,
  companyEnabled: false,
  pilotFree: true,
  companyInvoiceApproved: false,
  personalMonthlyCents: MEMBERSHIP_PRICE,
  companySeatStepCents: SEAT_STEP,
  companyMaxSeats: MOST_SEATS,
  seller: { name: '', address: '', postal: '', city: '', country: '', email: '', taxId: '', vatId: '' },
  vatBps: 1900,
  taxApproved: false,
  invoicePrefix: 'TVR',
  allowedCountries: [],
  termsUrl: '',
  privacyUrl: '',
  cancellationUrl: '',
  withdrawalUrl: '',
  legalApproved: false,
  ...RETENTION,
  baseEmployeeCents: 0,
  baseCapCents: 0,
  registrationEnabled: true,
  tariffApproved: false,
  billingEnabled: false,
};

export const billingOf = (settings: Settings): Setting<BillingValues> => settings.of('billing', SCHEMA, START);

/** What an institution of so many people pays every month, in cents. With 0, there is no price yet. */
export const institutionPrice = (
  { baseEmployeeCents, baseCapCents }: Pick<BillingValues, 'baseEmployeeCents' | 'baseCapCents'>,
  employees: number,
): number => Math.min(baseEmployeeCents * employees, baseCapCents);

/** Whether institutions can order their plan. */
export const sellsToInstitutions = (values: BillingValues): boolean =>
  values.enabled &&
  values.companyEnabled &&
  values.companyInvoiceApproved &&
  values.tariffApproved &&
  values.billingEnabled &&
  !values.pilotFree;
