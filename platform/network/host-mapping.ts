// Leads our own hosts to servers on this machine, so that addresses, origins and https stay the real ones.
import { readFileSync } from 'node:fs';
import { isRecord, recordIn } from '../../app/shared/is-record.ts';

/** `authority` is trusted for the mapped hosts and for no other. */
export interface HostMapping {
  /** host → `address:port` */
  readonly hosts: Readonly<Record<string, string>>;
  /** PEM of the authority that signed the hosts' certificates. */
  readonly authority: string;
  /** Base64 of the SHA-256 of its public key: the form in which a browser takes it. */
  readonly authorityPin: string;
}

export interface Route {
  readonly address: string;
  readonly port: number;
}

export function routeOf(mapping: HostMapping | undefined, host: string): Route | undefined {
  const place = mapping && Object.hasOwn(mapping.hosts, host) ? mapping.hosts[host] : undefined;
  if (place === undefined) return undefined;
  const colon = place.lastIndexOf(':');
  return { address: place.slice(0, colon), port: Number(place.slice(colon + 1)) };
}

/** The mapping that `TIVORA_HOSTS` names. Installed apps have none. */
export function readHostMapping(): HostMapping | undefined {
  const file = process.env.TIVORA_HOSTS;
  if (!file) return undefined;
  const { hosts, authority, authorityPin = '' } = recordIn(readFileSync(file, 'utf8')) ?? {};
  if (!arePlaces(hosts) || typeof authority !== 'string' || typeof authorityPin !== 'string') {
    throw new Error(`TIVORA_HOSTS names a file that is no host mapping: ${file}`);
  }
  return { hosts, authority, authorityPin };
}

const arePlaces = (hosts: unknown): hosts is HostMapping['hosts'] =>
  isRecord(hosts) && Object.values(hosts).every((place) => typeof place === 'string' && /^.+:\d{1,5}$/.test(place));
