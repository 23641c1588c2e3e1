// The product server that another start has begun on the same folder, now or before.
import { readFileSync } from 'node:fs';
import { OFFICIAL_CHAT } from '../app/shared/build-settings.ts';
import { createFetch, succeeded } from '../platform/network/client.ts';
import { isFree } from '../platform/network/free-port.ts';
import { type HostMapping, routeOf } from '../platform/network/host-mapping.ts';

const portIn = (mapping: HostMapping) => routeOf(mapping, new URL(OFFICIAL_CHAT).host)?.port;

/** Gives no port until the server answers: while it starts, its file is missing, or leads to the server before it. */
export async function runningPort(file: string): Promise<number | undefined> {
  try {
    const mapping: HostMapping = JSON.parse(readFileSync(file, 'utf8'));
    const fetch = createFetch(mapping);
    const reply = await fetch({ url: `${OFFICIAL_CHAT}?action=health`, timeout: 10_000, limit: 10_000 });
    return succeeded(reply) ? portIn(mapping) : undefined;
  } catch {
    return undefined;
  }
}

/**
 * The port that the last server had, or any free one. A browser in which somebody has left our pages open finds the server
 * nowhere else, also for new pages.
 */
export async function usualPort(file: string): Promise<number> {
  try {
    const port = portIn(JSON.parse(readFileSync(file, 'utf8')));
    return port && (await isFree(port)) ? port : 0;
  } catch {
    return 0;
  }
}
