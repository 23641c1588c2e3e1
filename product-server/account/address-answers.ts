// Proposals for addresses come from a service outside: it hears what somebody types, so they have to agree first.
import { custom, literal, maxLength, minLength, object, pipe, string, transform } from 'valibot';
import type { ADDRESS_ACTIONS, AddressActions } from '../../app/shared/account/address-suggestions.ts';
import type { Answers } from '../actions.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { openAddressRequests } from './address-requests.ts';

/** Asked by the server, with the key that its owner has set; it gives what people see. */
export interface AddressService {
  suggest(
    wanted: AddressActions['address-suggest']['in'],
    key: string,
  ): Promise<AddressActions['address-suggest']['out']>;
  details(
    wanted: AddressActions['address-details']['in'],
    key: string,
  ): Promise<AddressActions['address-details']['out']>;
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

export function addressAnswers(ground: Ground): Answers<AddressActions, typeof ADDRESS_ACTIONS> {
  const { addresses } = ground;
  const requests = openAddressRequests(ground);
  /** Each question counts, for proposals and for what stands behind one. */
  async function ask<Found>(work: (service: AddressService, key: string) => Promise<Found>): Promise<Found> {
    const key = requests.key();
    if (!addresses || key === undefined) throw new Refused('Adressvorschläge sind gerade nicht verfügbar.', 503);
    requests.count();
    return await work(addresses, key);
  }
  return {
    'address-status': {
      takes: object({}),
      run: () => ({ enabled: addresses !== undefined && requests.key() !== undefined }),
    },
    'address-suggest': {
      takes: object({ ...asked, query: text }),
      run: (wanted) => ask((service, key) => service.suggest(wanted, key)),
    },
    'address-details': {
      takes: object({ ...asked, place: text }),
      run: (wanted) => ask((service, key) => service.details(wanted, key)),
    },
  };
}
