// The identity of a page's Second Layer. Unlike its chat, it tells two pages apart that differ in their query.
import { dropTraces } from '../addresses/address-text.ts';
import { withoutWww } from '../addresses/hosts.ts';
import { type AddressRules, addressRules } from '../addresses/urls.ts';
import { remember } from '../remember.ts';
import { sha256 } from '../sha256.ts';

export const MODULES = ['posts', 'reviews', 'images', 'videos', 'chat', 'presence'] as const;

export interface LayerIdentity {
  readonly id: string;
  readonly url: string;
  readonly host: string;
}

/** Parameters that are never part of a layer's address, whatever the privacy policy says in later versions. */
const SECRET_KEYS = new Set(
  (
    'access_token refresh_token id_token token auth authorization password passwd ' +
    'session sessionid sid code key api_key apikey secret'
  ).split(' '),
);

const namesSecret = (parameters: URLSearchParams) =>
  [...parameters.keys()].some((key) => SECRET_KEYS.has(key.toLowerCase()));

export function createLayerFor(rules: AddressRules) {
  return function layerFor(raw: unknown): LayerIdentity | null {
    const address = rules.publicAddress(raw);
    if (address === null || rules.canonicalize(address) === null) return null;
    const url = new URL(address);
    if (namesSecret(url.searchParams) || namesSecret(new URLSearchParams(url.hash.slice(1)))) return null;
    url.hostname = withoutWww(url.hostname);
    url.protocol = 'https:';
    dropTraces(url);
    const standsFor = rules.project(url.href, url);
    if (standsFor !== undefined) return layerFor(standsFor);
    return { id: sha256(`tivora:layer:v1:${url.href}`), url: url.href, host: url.hostname };
  };
}

export const layerFor = remember(createLayerFor(addressRules));
