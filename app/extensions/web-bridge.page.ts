// Runs in the pages of the web app. A script that is there already, from before an update, makes room.

import { realEnvironment } from './environment.ts';
import type { Protocol } from './protocol.ts';
import { type Bridge, type PageApi, startBridge } from './web-app/web-bridge.ts';

const page = globalThis as typeof globalThis & {
  readonly browser?: PageApi;
  readonly chrome?: PageApi;
  readonly TivoraProtocol?: Protocol;
  __tivoraBridgeV2?: Bridge;
};
const { TivoraProtocol: protocol } = page;
const api = page.browser?.runtime ? page.browser : page.chrome;

if (api && protocol?.officialURL(location.href) && window === window.top) {
  page.__tivoraBridgeV2?.destroy();
  page.__tivoraBridgeV2 = startBridge(window, api, protocol, realEnvironment);
}
