import { browserApi } from './browser-api.ts';
import { publish } from './publish.ts';
import { createWorker } from './worker.ts';

/** Set by the build. */
declare const BRIDGE: string;

const api = browserApi();
if (api) {
  const { resume, protocol, plugin } = createWorker(api, `${BRIDGE}/browser`);
  publish(protocol, plugin);
  addEventListener('online', () => void resume());
}
