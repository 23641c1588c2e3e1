// Which hosts can be reached by everybody. One rule for page addresses, rooms and layers.

const DOTTED = /^\d+\.\d+\.\d+\.\d+$/;

export const isDottedIPv4 = (host: string): boolean => DOTTED.test(host);

/** The host equals the suffix or is a part of it. */
export const hostMatches = (host: string, suffix: string): boolean =>
  host.endsWith(suffix) && (host.length === suffix.length || host[host.length - suffix.length - 1] === '.');

export const withoutWww = (host: string): string => (host.startsWith('www.') ? host.slice(4) : host);

/** Names that every home, company or hidden network gives out for itself. */
const OWN_NETWORK =
  /(?:^|\.)(?:localhost|fritz\.box|speedport\.ip|easy\.box)$|\.(?:local|localdomain|loc|internal|intern|intranet|intra|private|priv|corp|lan|home|home\.arpa|onion)$/;
/** Names under which somebody reaches their own devices from outside: they lead others to the door. */
const OWN_DOOR =
  /(?<!^www)\.(?:myfritz\.net|ts\.net|plex\.direct|quickconnect\.to|synology\.me|myds\.me|myqnapcloud\.com|ui\.nabu\.casa|duckdns\.org|ngrok(?:-free)?\.(?:app|dev|io)|trycloudflare\.com)$/;

export const isOwnDoor = (host: string): boolean => OWN_DOOR.test(host);

/** Refuses names and addresses that only mean something on one machine or in one network. */
export function isPublicHost(host: string): boolean {
  // No name server knows a longer one, and each of its labels would be looked at.
  if (host.length > 253 || !host.includes('.') || host.includes(':')) return false;
  // No name server knows a host with an empty label, and its site may have no name at all.
  if (/^\.|\.\.|\.$/.test(host)) return false;
  if (OWN_NETWORK.test(host) || isOwnDoor(host)) return false;
  if (!isDottedIPv4(host)) return true;
  const [a = 0, b = 0, c = 0] = host.split('.').map(Number);
  return !(
    a === 0 ||
    a === 10 ||
    a === 127 ||
    a >= 224 ||
    (a === 169 && b === 254) ||
    (a === 172 && b >= 16 && b <= 31) ||
    (a === 192 && (b === 168 || (b === 0 && c === 0))) ||
    (a === 198 && (b === 18 || b === 19)) ||
    (a === 100 && b >= 64 && b <= 127)
  );
}
