// What others may ask the pages about money, before one of them is open.
import type { BillingDocument, BillingSegment } from '../../../../shared/console/billing-actions.ts';
import { money as format, timeText } from '../../../../shared/formats.ts';

/** The pages, and what each is about. */
export const segments: Readonly<Record<string, BillingSegment>> = {
  memberships: 'private',
  'company-billing': 'organizations',
  accounting: 'accounting',
  payments: 'providers',
};

/** A document has the same day here, on itself and in the bookkeeper's file. */
export const dateOf = ({ created }: Pick<BillingDocument, 'created'>): string =>
  timeText(created * 1000, 'invoiceTime');

export const money = (value: unknown, currency?: string): string =>
  Number.isSafeInteger(value) ? format(value as number, currency || 'EUR') : 'Noch nicht bestätigt';
