// Which network a request comes from: what strangers could use up for others is counted by it, and the operators may
// shut it out. A household or a school is one, and one machine has billions of IPv6 addresses: its /64 counts.
import { createHmac, randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { writeFileSafely } from '../platform/files/safe-write.ts';
import type { Request } from './endpoint.ts';

/** The same for the same network, also after the next start. Nobody reads an address in it. */
export type NetworkOf = (request: Pick<Request, 'sender'>) => string;

const BYTES = 32;

export function openNetworks(folder: string): NetworkOf {
  const key = keyIn(join(folder, 'network.key'));
  return ({ sender = '' }) => createHmac('sha256', key).update(networkIn(sender)).digest('hex').slice(0, 32);
}

/** Not in the database: who has a copy of that could try out all addresses. */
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

function networkIn(address: string): string {
  const mapped = /^::ffff:([\d.]+)$/i.exec(address)?.[1];
  if (mapped !== undefined || !address.includes(':')) return mapped ?? address;
  const [before = [], after = []] = address.split('::').map((part) => part.split(':').filter(Boolean));
  const left = Array<string>(Math.max(0, 8 - before.length - after.length)).fill('0');
  return [...before, ...left, ...after].slice(0, 4).join(':');
}
