// What all areas stand on: the profile's settings, the network, the browser that shows the windows, and the way out.
import { createFetch, createTransfer, type Fetch, type Transfer } from '../../../platform/network/client.ts';
import type { HostMapping } from '../../../platform/network/host-mapping.ts';
import { createSockets, type OpenSocket } from '../../../platform/network/websocket.ts';
import type { Browser } from '../../../platform/shell/launch.ts';
import type { Shell, ShellOptions } from '../../../platform/shell/shell.ts';
import { openOnce } from '../../../platform/system/open-once.ts';
import { type Timers, timers } from '../../../platform/time/timers.ts';
import { LANGUAGE_PREFERENCE, resolveLanguage } from '../../shared/texts/language.ts';
import { UserError } from '../../shared/user-error.ts';
import { addressIn } from '../account/account-page-address.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { type LoadedSettings, loadSettings } from '../settings/load-settings.ts';
import type { Profiles } from '../settings/settings-profiles.ts';
import type { LaunchInstaller } from '../updates/handoff.ts';
import { argumentsFor } from '../updates/startup-recovery.ts';
import { UNTRUSTED } from '../windows/gate.ts';
import { pageBridge } from '../windows/page-bridge.ts';
import { createPageServer } from '../windows/serve-pages.ts';
import { createDesktopEntries, type DesktopEntries } from './desktop-entries.ts';
import type { Environment } from './environment.ts';
import type { Program } from './program.ts';
import type { Prepared, StartInput } from './start.ts';
import { startsByItself, withoutLinks } from './start-options.ts';
import { install, registerIdentity } from './windows-identity.ts';

export interface Ground extends StartInput, Prepared {
  readonly program: Program;
  readonly clock: Timers;
  readonly openRelay: Environment['openRelay'];
  readonly mapping: HostMapping | undefined;
  readonly fetch: Fetch;
  /** Sends and receives files, part by part. */
  readonly transfer: Transfer;
  readonly openSocket: OpenSocket;
  /** The browser that shows the windows. One that died is followed by another. */
  startShell(): Promise<Shell>;
  /** Who answers from now on when pages ask for media. */
  serveMedia(answer: ShellOptions['serve']): void;
  readonly settings: LoadedSettings;
  /** The settings record. The areas change it in place, and save. */
  readonly config: AppSettings;
  readonly profiles: Profiles;
  readonly entries: DesktopEntries;
  /** Path and query of the main window's page. */
  readonly mainPage: string;
  /** Opens the address in the user's browser; fails when nothing opens it. */
  openAddress(url: string): Promise<void>;
  /** Like `openAddress`, for a caller that has nobody to tell of a failure. */
  openExternal(url: string): void;
  isQuitting(): boolean;
  quit(): void;
  /** Like `quit`, for a caller that can't wait: whatever still hangs by then is left behind. */
  quitWithin(milliseconds: number): void;
  /** Starts the app anew, and ends at once: nothing since the last save is kept. */
  restart(): void;
  readonly launchInstaller: LaunchInstaller;
}

export async function layGround(startInput: StartInput, prepared: Prepared, environment: Environment): Promise<Ground> {
  const { options, system, dataDir, preview } = startInput;
  const { bundles, log, shutdown } = prepared;
  const { program } = environment;
  const { appData } = system.folders();
  if (!preview) {
    try {
      registerIdentity(program, appData, system.identities);
    } catch {
      // Without its name in the task bar the app still works. The next start tries again.
    }
  }
  const mapping = environment.mapping();
  const send = createFetch(mapping);
  const language = () => resolveLanguage(prepared.language.preferred(), startInput.systemLanguage);
  /** Names the app's language to the server, so that mails come in it. */
  const fetch: Fetch = ({ headers, ...request }) =>
    send({ ...request, headers: { 'Accept-Language': language(), ...headers } });
  const transfer = createTransfer(mapping);

  let origin = '';
  let mediaOrigin = '';
  let answerMedia: ShellOptions['serve'] = () => ({ status: 404 });
  const servePage = createPageServer(
    bundles.folder,
    () => mediaOrigin,
    () => settings.config.rendererPrefs,
  );
  const openShell = async (browser?: Browser) => {
    const shell = await environment.openShell({
      dataDir,
      headless: options.headless,
      browser,
      debuggingPort: options.debuggingPort,
      mapping,
      identity: install(program, preview !== undefined, system.identities),
      preload: pageBridge,
      onPageError(error) {
        if (!error.stack?.includes(UNTRUSTED)) prepared.failures.inPage(error);
      },
      async serve(request) {
        if (request.url.origin !== mediaOrigin) return servePage(request);
        const reply = await answerMedia(request);
        if ('from' in reply) return reply;
        // Scripts of our pages fetch media as well, and hear why they can't have one.
        return { ...reply, headers: { ...reply.headers, 'Access-Control-Allow-Origin': origin } };
      },
    });
    ({ origin, mediaOrigin } = shell);
    return shell;
  };
  // The browser takes the longest to start: everything else is read meanwhile.
  let firstShell: Promise<Shell> | undefined = openShell(startInput.browser);
  firstShell.catch(() => {});

  // The settings hold sealed credentials. With an open keyring, whoever is signed in finds themselves signed in.
  await system.secrets.look?.();

  const connectionFile = program.connection;
  const settings = loadSettings({ dataDir, appData, secrets: system.secrets, preview, connectionFile });
  const { config, profiles } = settings;
  prepared.language.preferred = () => config.rendererPrefs[LANGUAGE_PREFERENCE];

  const usersBrowser = environment.usersBrowser({
    dataDir,
    mapping,
    languages: system.languages(),
    hasKeyring: () => system.secrets.kept === 'system',
    headless: options.headless,
    debuggingPort: options.debuggingPort,
  });
  shutdown.add('shell', usersBrowser.close);
  const openAddress = openOnce((address) => {
    const url = addressIn(language(), address, config.serverUrl);
    return (usersBrowser.knows(url) ? usersBrowser.open(url) : system.openExternal(url)).catch((cause) => {
      throw new UserError('Der externe Browser konnte nicht geöffnet werden.', { cause });
    });
  }, environment.clock);

  const quit = () => void shutdown.run().then(() => environment.exit(0));

  return {
    ...startInput,
    ...prepared,
    program,
    clock: environment.clock,
    openRelay: environment.openRelay,
    mapping,
    fetch: preview ? preview.withGrant(fetch) : fetch,
    transfer: preview ? preview.withGrant(transfer) : transfer,
    openSocket: createSockets(mapping),
    startShell() {
      const shell = firstShell ?? openShell();
      firstShell = undefined;
      return shell;
    },
    serveMedia(answer) {
      answerMedia = answer;
    },
    settings,
    config,
    profiles,
    entries: createDesktopEntries(system, program.installed && !preview, (what) => log(`${what}-failed`)),
    mainPage: `/desktop/ui/index.html?lang=${startInput.systemLanguage}${options.hidden || startsByItself(options) ? '&unattended' : ''}`,
    openAddress,
    openExternal: (url) => void openAddress(url).catch(() => {}),
    isQuitting: () => shutdown.quitting,
    quit,
    quitWithin(milliseconds) {
      timers.after(milliseconds, () => environment.exit(0));
      quit();
    },
    restart() {
      environment.relaunch(argumentsFor(withoutLinks(options)));
      environment.exit(0);
    },
    launchInstaller: environment.launchInstaller,
  };
}
