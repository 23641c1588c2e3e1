// The last step of the start: browsers find the app, and the app finds its chat server.
import { timers } from '../../../platform/time/timers.ts';
import { preferSecure } from '../chat/prefer-secure.ts';
import type { App } from './app.ts';
import { startRelay } from './start-relay.ts';

const SECURE_PROBE = 300_000;

export async function connect(app: App): Promise<void> {
  const { browsers, config, fetch, isQuitting, shutdown, system } = app;
  const { link } = app.chat;
  await browsers.start();
  await startRelay(app);
  const secure = () => preferSecure({ config, fetch, isQuitting, save: app.save.quietly, connect: link.connect }, true);
  await secure();
  // Anyone who saved their settings meanwhile is connected already: what comes in between two connections is no news.
  if (!link.connected) link.connect();
  // After the machine's sleep, the server may have let go of a connection that still looks fine from here.
  shutdown.add('timers', system.onResume(link.connect));
  shutdown.add(
    'timers',
    timers.every(SECURE_PROBE, () => void secure()),
  );
}
