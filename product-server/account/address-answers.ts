// Proposals for addresses come from a service outside: it hears what somebody types, so they have to agree first.
import { custom, literal, maxLength, minLength, object, pipe, string, transform } from 'valibot';
import type { ADDRESS_ACTIONS, AddressActions } from '../../app/shared/account/address-suggestions.ts';
import type { Answers } from '../actions.ts';
import { type Ground, Refused } from '../endpoint.ts';

/** Asked by the server; it gives what people see. */
export interface AddressService {
  suggest(wanted: AddressActions['address-suggest']['in']): Promise<AddressActions['address-suggest']['out']>;
  details(wanted: AddressActions['address-details']['in']): Promise<AddressActions['address-details']['out']>;
}

const text = pipe(
  string(),
  transform((given) => given.trim()),
  minLength(1),
  maxLength(500),
);
const asked = {
  session: custom<string>((id) => typeof id === 'string' && /^[0-9a-f-]{36}$/i.test(id)),
  consent: literal(true),
  language: pipe(string(), maxLength(35)),
};

export function addressAnswers({ addresses }: Ground): Answers<AddressActions, typeof ADDRESS_ACTIONS> {
  function service(): AddressService {
    if (!addresses) throw new Refused('Adressvorschläge sind gerade nicht verfügbar.', 503);
    return addresses;
  }
  return {
    'address-status': { takes: object({}), run: () => ({ enabled: addresses !== undefined }) },
    'address-suggest': { takes: object({ ...asked, query: text }), run: (wanted) => service().suggest(wanted) },
    'address-details': { takes: object({ ...asked, place: text }), run: (wanted) => service().details(wanted) },
  };
}
