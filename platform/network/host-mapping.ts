// Leads our own hosts to servers on this machine, so that addresses, origins and https stay the real ones.
import { readFileSync } from 'node:fs';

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
export function readHostMapping(environment: NodeJS.ProcessEnv = process.env): HostMapping | undefined {
  const file = environment.TIVORA_HOSTS;
  if (!file) return undefined;
  const mapping = JSON.parse(readFileSync(file, 'utf8')) as Partial<HostMapping>;
  if (typeof mapping.hosts !== 'object' || typeof mapping.authority !== 'string') {
    throw new Error(`TIVORA_HOSTS names a file that is no host mapping: ${file}`);
  }
  return { hosts: mapping.hosts, authority: mapping.authority, authorityPin: mapping.authorityPin ?? '' };
}
