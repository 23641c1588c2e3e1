// The relay for the apps of this machine. The first of them runs it for all; when that one ends, another takes over.
import { startRelayWorker } from '../../server/relay-worker.ts';
import type { App } from './app.ts';

/** In milliseconds. The chats that lost their relay come back after five seconds. */
const LOOK_AGAIN = 2000;

export async function startRelay(app: App): Promise<void> {
  const { chat, clock, isQuitting, options, preview, shutdown, t } = app;
  const port = preview ? 0 : options.relayPort;
  let cancel = () => {};
  shutdown.add('timers', () => cancel());

  async function open(): Promise<void> {
    if (isQuitting()) return;
    try {
      const relay = await startRelayWorker(port === undefined ? {} : { port });
      shutdown.add('relay', relay.close);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'EADDRINUSE') cancel = clock.after(LOOK_AGAIN, () => void open());
      else chat.setError(t('Die lokale Verbindung konnte nicht gestartet werden. Bitte Tivora erneut öffnen.'));
    }
  }
  await open();
}
