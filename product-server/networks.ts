// Which network a request comes from: what strangers could use up for others is counted by it, and the operators may
// shut it out. A household or a school is one, and one machine has billions of IPv6 addresses: its /64 counts. But one line
// has 256 of those, so limits also count its /56.
import { createHmac, createSecretKey, randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { writeFileSafely } from '../platform/files/safe-write.ts';
import type { Request } from './endpoint.ts';

/**
 * Gives a sign that stays the same for the same network, also after the next start, and in which nobody reads an
 * address. With IPv6, the line's own sign follows after a slash.
 */
export type NetworkOf = (request: Pick<Request, 'sender'>) => string;

const BYTES = 32;
/** In characters: the length of a sign. */
const LENGTH = 32;
/** How many addresses are remembered with their sign: apps ask every few seconds. */
const MOST_KNOWN = 20_000;

export function openNetworks(folder: string): NetworkOf {
  // From bare bytes, Node would make a new key for every request.
  const key = createSecretKey(keyIn(join(folder, 'network.key')));
  const signOf = (place: string) => createHmac('sha256', key).update(place).digest('hex').slice(0, LENGTH);
  const known = new Map<string, string>();
  return ({ sender = '' }) => {
    const before = known.get(sender);
    if (before !== undefined) return before;
    const [network, line] = networkIn(sender);
    const sign = line === undefined ? signOf(network) : `${signOf(network)}/${signOf(line)}`;
    if (known.size === MOST_KNOWN) known.clear();
    known.set(sender, sign);
    return sign;
  };
}

/** The line's sign, which all of its networks share: by it, nobody gets a larger share with more networks. */
export const lineOf = (network: string): string => network.slice(network.indexOf('/') + 1);
/** The network's own sign, without that of its line. */
export const withoutLine = (network: string): string => network.slice(0, LENGTH);

/** How much more a line may do than one of its networks: it may be that of a school, or of several people. */
export const LINE_HAS = 4;
const WITH_LINE = new RegExp(`[0-9a-f]{${LENGTH}}(/(?:new )?[0-9a-f]{${LENGTH}})$`);
/** By what a line is counted, for a key that ends with one of its networks, or new members; nothing for any other key. */
export function lineIn(key: string): string | undefined {
  const counted = key.replace(WITH_LINE, '$1');
  return counted === key ? undefined : counted;
}

/** The key isn't in the database: anyone with a copy of that could try out all addresses. */
function keyIn(file: string): Buffer {
  try {
    const key = readFileSync(file);
    if (key.length === BYTES) return key;
  } catch {
    // This is the first start.
  }
  const key = randomBytes(BYTES);
  try {
    writeFileSafely(file, key);
  } catch (error) {
    console.error(`Until the next start, networks are known by a key that could not be kept. ${error}`);
  }
  return key;
}

function networkIn(address: string): readonly [network: string, line?: string] {
  const mapped = /^::ffff:([\d.]+)$/i.exec(address)?.[1];
  if (mapped !== undefined || !address.includes(':')) return [mapped ?? address];
  const [before = [], after = []] = address.split('::').map((part) => part.split(':').filter(Boolean));
  const left = Array<string>(Math.max(0, 8 - before.length - after.length)).fill('0');
  const network = [...before, ...left, ...after].slice(0, 4);
  // The second half of the last group is the line's own to give: it tells its networks apart.
  const line = (Number.parseInt(network[3] ?? '', 16) >> 8).toString(16);
  return [network.join(':'), `line ${[...network.slice(0, 3), line].join(':')}`];
}
