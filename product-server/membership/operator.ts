// Who runs this server, and writes its invoices: owners say so in the console.
import type { InvoiceParty } from '../../app/shared/membership/invoices.ts';
import type { Settings } from '../settings.ts';
import { billingOf } from './billing-settings.ts';

/** Gives nothing while nobody has said so. */
export function operatorIn(settings: Settings): InvoiceParty | undefined {
  const { seller } = billingOf(settings).now().values;
  return seller.name ? Object.fromEntries(Object.entries(seller).filter(([, value]) => value)) : undefined;
}

/** Gives the operator as the legal notice names them. */
export function operatorOnPages(settings: Settings): Readonly<Record<'name' | 'place', string>> | undefined {
  const { name, address, postal, city, country, email, vatId } = operatorIn(settings) ?? {};
  if (!name) return undefined;
  const place = [address, [postal, city].filter(Boolean).join(' '), country, email, vatId];
  return { name, place: place.filter(Boolean).join(' · ') };
}
