// Invoices and credit notes, as the server gives them out.

export interface InvoiceParty {
  readonly name?: string;
  /** Street and number. */
  readonly address?: string;
  readonly postal?: string;
  readonly city?: string;
  /** A code, such as DE. */
  readonly country?: string;
  readonly email?: string;
  readonly taxId?: string;
  readonly vatId?: string;
}

/** Times are Unix seconds, amounts cents. */
export interface InvoiceRecord {
  readonly kind?: 'invoice' | 'credit';
  readonly number?: string;
  readonly created?: number;
  readonly period_start?: number;
  readonly period_end?: number;
  readonly provider?: string;
  /** Whatever isn't `live` was never paid with money. */
  readonly mode?: 'live' | 'test';
  /** What the provider calls the payment. */
  readonly external?: string;
  readonly net?: number;
  readonly tax?: number;
  readonly gross?: number;
  /** The tax rate, in hundredths of a percent. */
  readonly vat_bps?: number;
  readonly currency?: string;
  readonly seller?: InvoiceParty;
  readonly customer?: InvoiceParty;
}
