// What other scripts may ask about money before one of its pages is open.
import type { BillingDocument, BillingSegment } from '../../../../shared/console/billing-actions.ts';
import { money as format, timeText } from '../../../../shared/formats.ts';

/** What each of the pages is about. */
export const segments: Readonly<Record<string, BillingSegment>> = {
  memberships: 'private',
  'company-billing': 'organizations',
  accounting: 'accounting',
  payments: 'providers',
};

/** A document's day: the same one on the document itself and in the bookkeeper's file. */
export const dateOf = ({ created }: Pick<BillingDocument, 'created'>): string =>
  timeText(created * 1000, 'invoiceTime');

export const money = (value: unknown, currency?: string): string =>
  Number.isSafeInteger(value) ? format(value as number, currency || 'EUR') : 'Noch nicht bestätigt';
