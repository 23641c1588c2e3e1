import { browserApi } from './browser-api.ts';
import { createWorker } from './worker.ts';

/** Set by the build. */
declare const BRIDGE: string;

const api = browserApi();
if (api) {
  const { resume } = createWorker(api, `${BRIDGE}/browser`);
  addEventListener('online', resume);
}
