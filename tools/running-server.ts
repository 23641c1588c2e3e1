// The product server that another start has begun on the same folder.
import { readFileSync } from 'node:fs';
import { OFFICIAL_CHAT } from '../app/shared/build-settings.ts';
import { createFetch, succeeded } from '../platform/network/client.ts';
import { type HostMapping, routeOf } from '../platform/network/host-mapping.ts';

/** Gives no port until the server answers: while it starts, its file is missing, or leads to the server before it. */
export async function runningPort(file: string): Promise<number | undefined> {
  try {
    const mapping: HostMapping = JSON.parse(readFileSync(file, 'utf8'));
    const fetch = createFetch(mapping);
    const reply = await fetch({ url: `${OFFICIAL_CHAT}?action=health`, timeout: 10_000, limit: 10_000 });
    return succeeded(reply) ? routeOf(mapping, new URL(OFFICIAL_CHAT).host)?.port : undefined;
  } catch {
    return undefined;
  }
}
