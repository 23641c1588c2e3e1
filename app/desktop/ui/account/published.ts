// What scripts outside this app find of the account: its forms, and the plans.
import { type AddressFields, bindAddresses } from '../../../page/account/address-suggestions.ts';
import { institutionFields } from '../../../page/membership/institution-fields.ts';
import { manageInstitutions } from '../../../page/membership/institutions.ts';
import { download, html, party, rows } from '../../../page/membership/invoice-document.ts';
import { TivoraMembership } from './membership.ts';

/** Takes an action with its fields, and fails where it is refused. */
type Ask = (value: { readonly action: string }) => Promise<never>;
const asking = (request: Ask) => (action: string, fields: object) => request({ ...fields, action });

export const accountObjects = {
  TivoraMembership,
  TivoraInvoiceDocument: { rows, party, html, download },
  TivoraAddressFields: ({ fields, request }: { readonly fields: AddressFields; readonly request: Ask }) =>
    bindAddresses(fields, asking(request)),
  TivoraOrganizations: {
    registration: institutionFields,
    manage: (host: HTMLElement, request: Ask) => manageInstitutions(host, asking(request)),
  },
};
