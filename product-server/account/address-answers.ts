// Proposals for addresses come from a service outside: it hears what somebody types, so they have to agree first.
import { custom, literal, maxLength, minLength, object, pipe, string, trim } from 'valibot';
import type { ADDRESS_ACTIONS, AddressActions } from '../../app/shared/account/address-suggestions.ts';
import type { Answers, Caller } from '../actions.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { createRateLimit } from '../rate-limits.ts';
import { untilWritable } from '../writable.ts';
import { openAddressRequests } from './address-requests.ts';

/** Asked by the server, with the key that the service's owner has set; it gives what people see. */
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

/** Requests from one network in a day: nobody has to be signed in, and what is paid for a month is soon used up. */
const FROM_ONE_PLACE = 100;
const DAY = 86_400_000;

const text = pipe(string(), trim(), minLength(1), maxLength(500));
const requestFields = {
  session: custom<string>((id) => typeof id === 'string' && /^[0-9a-f-]{36}$/i.test(id)),
  consent: literal(true),
  language: pipe(string(), maxLength(35)),
};

export function addressAnswers(ground: Ground): Answers<AddressActions, typeof ADDRESS_ACTIONS> {
  const { addresses, clock } = ground;
  const requests = openAddressRequests(ground);
  const places = createRateLimit(clock, FROM_ONE_PLACE, DAY);
  /** Each question counts, for proposals and for what stands behind one. */
  async function ask<Found>(
    { network }: Caller,
    work: (service: AddressService, key: string) => Promise<Found>,
  ): Promise<Found> {
    await untilWritable(ground);
    const key = places.isReached(network) ? undefined : requests.key();
    if (!addresses || key === undefined) throw new Refused('Adressvorschläge sind gerade nicht verfügbar.', 503);
    places.count(network);
    requests.count();
    return await work(addresses, key);
  }
  return {
    'address-status': {
      takes: object({}),
      run: () => ({ enabled: addresses !== undefined && requests.key() !== undefined }),
    },
    'address-suggest': {
      takes: object({ ...requestFields, query: text }),
      run: (wanted, caller) => ask(caller, (service, key) => service.suggest(wanted, key)),
    },
    'address-details': {
      takes: object({ ...requestFields, place: text }),
      run: (wanted, caller) => ask(caller, (service, key) => service.details(wanted, key)),
    },
  };
}
