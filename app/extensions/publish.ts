// The rules and the protocol, under the names by which other scripts beside ours know them.
import type { Plugin } from './plugin.ts';
import type { Protocol } from './protocol.ts';
import * as siteKeys from './site-keys.ts';

export function publish(protocol: Protocol, plugin?: Plugin): void {
  Object.defineProperties(globalThis, {
    TivoraSiteKeys: { value: Object.freeze({ ...siteKeys }) },
    TivoraProtocol: { value: protocol },
    ...(plugin && { TivoraPlugin: { value: plugin } }),
  });
}
