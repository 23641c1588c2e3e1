// The last step of the start: browsers find the app, and the app finds its chat server.
import type { Fetch } from '../../../platform/network/client.ts';
import type { System } from '../../../platform/system/system.ts';
import { timers } from '../../../platform/time/timers.ts';
import { createRelay } from '../../server/relay.ts';
import type { Browsers } from '../browsers/browsers-area.ts';
import type { Chat } from '../chat/chat-area.ts';
import { preferSecure } from '../chat/prefer-secure.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import type { Translator } from './native-ui-language.ts';
import type { Shutdown } from './shutdown.ts';

const SECURE_PROBE = 300_000;

export interface ConnectParts {
  readonly config: AppSettings;
  readonly browsers: Browsers;
  readonly chat: Chat;
  readonly fetch: Fetch;
  readonly system: Pick<System, 'onResume'>;
  readonly shutdown: Shutdown;
  readonly t: Translator;
  /** Where the local relay listens; without it, at the usual place. */
  readonly relayPort: number | undefined;
  save(): void;
}

export async function connect({ config, browsers, chat, shutdown, ...parts }: ConnectParts): Promise<void> {
  await browsers.start();
  await startRelay();
  const isQuitting = () => shutdown.quitting;
  const secure = (reconnect: boolean) =>
    preferSecure({ config, fetch: parts.fetch, isQuitting, save: parts.save, connect: chat.link.connect }, reconnect);
  await secure(false);
  chat.link.connect();
  // The machine slept: the server may have let go of a connection that still looks fine from here.
  shutdown.add('timers', parts.system.onResume(chat.link.connect));
  shutdown.add(
    'timers',
    timers.every(SECURE_PROBE, () => void secure(true)),
  );

  async function startRelay(): Promise<void> {
    try {
      const relay = await createRelay(parts.relayPort === undefined ? {} : { port: parts.relayPort });
      shutdown.add('relay', relay.close);
    } catch (error) {
      // Another app's relay serves this one as well.
      if ((error as NodeJS.ErrnoException).code === 'EADDRINUSE') return;
      chat.setError(parts.t('Die lokale Verbindung konnte nicht gestartet werden. Bitte Tivora erneut öffnen.'));
    }
  }
}
