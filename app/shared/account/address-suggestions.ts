// Addresses that an outside service proposes while somebody types theirs. Nothing is asked of it without consent.
import type { Traits } from '../action-traits.ts';
import type { PersonalField } from './account-record.ts';

interface SuggestionQuery {
  /** Groups the questions that belong to one search. */
  readonly session: string;
  readonly consent: true;
  readonly language: string;
}

export interface SuggestedAddress {
  readonly id: string;
  readonly label: string;
}

export interface AddressActions {
  'address-status': { in: object; out: { readonly enabled: boolean } };
  'address-suggest': {
    in: SuggestionQuery & { readonly query: string };
    out: { readonly suggestions: readonly SuggestedAddress[] };
  };
  /** Answers with the country as a code or as a name. */
  'address-details': {
    in: SuggestionQuery & { readonly place: string };
    out: { readonly address: Readonly<Partial<Record<PersonalField, string>>> };
  };
}

export const ADDRESS_ACTIONS = {
  'address-status': { for: 'anybody', again: true },
  'address-suggest': { for: 'anybody', again: true },
  'address-details': { for: 'anybody', again: true },
} satisfies Traits<AddressActions>;
