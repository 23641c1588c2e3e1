// The relay for the apps of this machine. One of them runs it, and serves the others as well.
import { createRelay } from '../../server/relay.ts';
import type { App } from './app.ts';

export async function startRelay({ chat, options, preview, shutdown, t }: App): Promise<void> {
  const port = preview ? 0 : options.relayPort;
  try {
    const relay = await createRelay(port === undefined ? {} : { port });
    shutdown.add('relay', relay.close);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EADDRINUSE') return;
    chat.setError(t('Die lokale Verbindung konnte nicht gestartet werden. Bitte Tivora erneut öffnen.'));
  }
}
