// The relay for the apps of this machine. The first of them runs it for all; when that one ends, another takes over.
import { isFree } from '../../../platform/network/free-port.ts';
import { LOCAL_RELAY } from '../../shared/build-settings.ts';
import type { App } from './app.ts';

/** In milliseconds. Chats that have lost their relay try again after five seconds: by then another one has to run. */
const RETRY_INTERVAL = 2000;

export async function startRelay(app: App): Promise<void> {
  const { chat, clock, openRelay, isQuitting, options, preview, shutdown, t } = app;
  const port = preview ? 0 : (options.relayPort ?? Number(new URL(LOCAL_RELAY).port));
  let cancel = () => {};
  shutdown.add('timers', () => cancel());

  async function open(): Promise<void> {
    if (isQuitting()) return;
    try {
      const relay = await openRelay({ port });
      shutdown.add('relay', relay.close);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'EADDRINUSE') waitForPort();
      else chat.setError(t('Die lokale Verbindung konnte nicht gestartet werden. Bitte Tivora erneut öffnen.'));
    }
  }
  /** Looking costs next to nothing, while each relay that is refused has begun a thread. */
  const look = async () => ((await isFree(port)) ? open() : waitForPort());
  function waitForPort(): void {
    cancel = clock.after(RETRY_INTERVAL, () => void look());
  }
  await open();
}
