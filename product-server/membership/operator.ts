// Who runs this server, and writes its invoices.
import type { InvoiceParty } from '../../app/shared/membership/invoices.ts';

/** Nobody has said so yet. */
export const operator = (): InvoiceParty | undefined => undefined;

/** As the legal notice names them. */
export function operatorOnPages(): Readonly<Record<'name' | 'place', string>> | undefined {
  const { name, address, postal, city, country, email, vatId } = operator() ?? {};
  if (!name) return undefined;
  const place = [address, [postal, city].filter(Boolean).join(' '), country, email, vatId];
  return { name, place: place.filter(Boolean).join(' · ') };
}
