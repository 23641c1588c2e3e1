// The areas of the app, as a list: one after another, each handed what it needs.
import { join } from 'node:path';
import { copyFolder } from '../../../platform/files/copy.ts';
import { createFetch } from '../../../platform/network/client.ts';
import { readHostMapping } from '../../../platform/network/host-mapping.ts';
import { createSockets } from '../../../platform/network/websocket.ts';
import { createShell } from '../../../platform/shell/chromium.ts';
import type { Shell } from '../../../platform/shell/shell.ts';
import { BRIDGE_PORT } from '../../shared/build-settings.ts';
import { MAIN_REQUESTS } from '../../shared/requests.ts';
import { markSessionWorkspace } from '../../shared/workspace/session-pages.ts';
import { createBrowsers } from '../browsers/browsers-area.ts';
import { register } from '../browsers/native-registration.ts';
import { createChat } from '../chat/chat-area.ts';
import { createChatConnection } from '../chat/chat-connection.ts';
import { createNotices } from '../notices/notices-area.ts';
import { openSettings } from '../settings/open-settings.ts';
import { createSave } from '../settings/save-settings.ts';
import { createSettingsRequests } from '../settings/settings-requests.ts';
import { settingsState } from '../settings/settings-state.ts';
import { write } from '../settings/settings-store.ts';
import { LANGUAGE_PREFERENCE } from '../ui/i18n/language.ts';
import { createConfirmedPage } from '../website/page-confirmation.ts';
import { checkPageURL, parseURL } from '../website/page-url-check.ts';
import { createAppRequests } from '../windows/app-requests.ts';
import { createDesk, type Desk } from '../windows/desk.ts';
import { createCalls, openGate } from '../windows/gate.ts';
import { createLayerRelay } from '../windows/layer-relay.ts';
import { pageBridge } from '../windows/page-bridge.ts';
import { createPush } from '../windows/push.ts';
import { createPageServer } from '../windows/serve-pages.ts';
import { createSnapshot } from '../windows/snapshot.ts';
import { unawaited } from '../windows/unawaited.ts';
import { createDraftRequests } from '../workspace/draft-requests.ts';
import { createDraftVault } from '../workspace/draft-vault.ts';
import { createWorkspace } from '../workspace/workspace-area.ts';
import { appFacts } from './app-facts.ts';
import { connect } from './connect.ts';
import { createDesktopEntries } from './desktop-entries.ts';
import { laterBrowsers, laterConnection, laterLayers, laterRequests, laterState } from './later.ts';
import { createLinks } from './links.ts';
import { PROGRAM } from './program.ts';
import type { Prepared, StartGiven } from './start.ts';
import { linksIn } from './start-options.ts';
import { install, registerIdentity } from './windows-identity.ts';

export async function startAreas(given: StartGiven, prepared: Prepared): Promise<void> {
  const { options, system, dataDir, preview } = given;
  const { log, shutdown, bundles, language, t, readiness } = prepared;
  const { appData } = system.folders();
  if (!preview) registerQuietly(() => registerIdentity(PROGRAM, appData, system.identities));

  const isQuitting = () => shutdown.quitting;
  const mapping = readHostMapping();
  const fetch = preview ? preview.withGrant(createFetch(mapping)) : createFetch(mapping);

  // The browser takes a quarter of a second to come up: meanwhile everything else is read.
  const startShell = (): Promise<Shell> =>
    createShell({
      dataDir,
      headless: options.headless,
      debuggingPort: options.debuggingPort,
      mapping,
      identity: install(PROGRAM, preview !== undefined, system.identities),
      preload: pageBridge,
      serve: createPageServer(bundles.folder, () => desk.shell?.mediaOrigin ?? ''),
    });
  let shell: Promise<Shell> | undefined = startShell();
  shell.catch(() => {});

  const mainPage = `/desktop/ui/index.html?lang=${given.systemLanguage}`;
  const { secrets } = system;
  const settings = openSettings({ dataDir, appData, secrets, preview, connectionFile: PROGRAM.connection });
  const { config, profiles } = settings;
  language.preferred = () => config.rendererPrefs[LANGUAGE_PREFERENCE];
  const save = createSave({
    config,
    secrets,
    pairing: settings.pairing,
    markSession: () => markSessionWorkspace(config.workspace, chat.rooms.sessionPages, chat.rooms.manualPages),
    snapshot: profiles.snapshot,
    write: (value) => write(settings.file, value),
    report(problem) {
      console.error(problem);
      chat.setError(problem.message);
    },
    recovered({ message }) {
      if (chat.error() === message) chat.setError('');
    },
  });
  const entries = createDesktopEntries(system, PROGRAM.installed && !preview, (what) => log(`${what}-failed`));
  const setLoginItem = () => entries.startWithSystem(config.autoStart);

  const push = createPush(isQuitting, () => {
    desk.send('state', state('main'));
    workspace.windows.send('state', state);
    notices.tray.update();
    browsers.pushed();
  });
  const showMain = () => unawaited(desk.show());
  /** The main window last: it gets the focus. */
  const showAll = () => {
    if (!isQuitting()) unawaited(workspace.windows.comeForward().then(desk.show, desk.show));
  };
  const revealForMessage = () => void (config.maximizeOnMessage && unawaited(desk.attend()));
  const openExternal = (url: string) => void system.openExternal(url).catch(() => {});
  const chat = createChat({
    config,
    isQuitting,
    push,
    showInbox: () => (config.workspace.detached.inbox ? unawaited(workspace.windows.open('inbox')) : showMain()),
    openExternal,
    layers: laterLayers,
    browsers: { tabs: () => browsers.tabs(), pageAllowed: (url) => browsers.pageAllowed(url) },
    websitesWindow: () => workspace.windowOf(config.workspace.detached.websites ? 'websites' : 'main'),
    inboxWindow: () => workspace.windowOf(config.workspace.detached.inbox ? 'inbox' : 'main'),
    revealForMessage,
    onCommunityMessage: () => notices.communityMessage(),
    save: save.quietly,
    createLink: (rooms) =>
      createChatConnection({
        ...laterConnection,
        connectedBrowsers: () => browsers.clients(),
        rooms,
        config,
        fetch,
        openSocket: createSockets(mapping),
        isQuitting,
        push,
        save: save.quietly,
      }),
  });
  const state = createSnapshot((key) => ({
    ...laterState,
    ...settingsState(config, profiles.key(), chat.hidden().list()),
    ...browsers.state(),
    ...chat.state(key),
    ...workspace.state(),
    ...appFacts({ key, system, t, main: desk.main, browserSetupPending: settings.browserSetupPending }),
  }));

  const links = createLinks({ isReady: () => readiness.ready, openNotification: (target) => notices.open(target) });
  const confirmPage = createConfirmedPage({
    check: (raw, how) => checkPageURL(raw, { ...how, mapping }),
    parse: (raw) => parseURL(raw, mapping),
    getOwner: profiles.key,
  });
  // A browser that loads the extension unpacked finds it at the same place after every update of the app.
  const extensions = join(dataDir, 'Browser-Erweiterungen');
  const browsers = createBrowsers({
    ...laterBrowsers(config),
    config,
    system,
    extensions,
    version: PROGRAM.version,
    port: preview ? 0 : (options.bridgePort ?? BRIDGE_PORT),
    chat,
    workspace: () => workspace,
    isQuitting,
    showMain,
    save,
    push,
  });
  const workspace = createWorkspace({
    config,
    chat,
    browsers,
    main: () => desk.main,
    createWindow: (wanted) => desk.shell?.open(wanted) ?? Promise.reject(new Error('The browser is gone')),
    pathOf: (surface) => `${mainPage}&surface=${surface}`,
    pointer: async () => desk.shell?.pointer(),
    confirmPage,
    profile: profiles.key,
    revealForMessage,
    showMain,
    save: save.quietly,
    push,
  });
  const openUpdates = () => {
    // Asked for in the tray or in another window, while this one may be hidden.
    showMain();
    if (readiness.ready) desk.send('open-updates', undefined);
    else links.activate('tivora://notify/?type=updates');
  };
  const call = createCalls({
    ...laterRequests,
    ...chat.requests,
    ...createSettingsRequests({
      config,
      profiles,
      save,
      push,
      setLoginItem,
      accountBusy: () => false,
      cancelBrowserSignIn: () => {},
      reconnect: chat.reconnect,
    }),
    ...createDraftRequests(createDraftVault(join(dataDir, 'drafts'), secrets), profiles.key),
    ...workspace.requests,
    ...browsers.requests,
    ...createLayerRelay(
      (name, value, from) => call(name, value, from),
      state,
      () => config.workspace.layerTarget !== null,
    ),
    ...createAppRequests({
      state,
      isQuitting,
      push,
      confirmPage,
      openUpdates,
      openExternal,
      windowOf: workspace.windowOf,
      dismissError: () => chat.setError(''),
      confirmReady() {
        bundles.confirmBoot();
        readiness.confirm();
        links.replay();
      },
      playSound: (kind, preview, tone) => notices.playSound(kind, preview, tone),
    }),
  });

  copyFolder(PROGRAM.extensions, extensions).catch(() => log('extension-copy-failed'));

  const quit = async () => {
    await shutdown.run();
    process.exit(0);
  };
  const desk: Desk = createDesk({
    startShell() {
      const started = shell ?? startShell();
      shell = undefined;
      return started;
    },
    prepare: (opened) =>
      openGate(
        opened,
        ({ window }) => {
          const key = workspace.keyOf(window);
          return key === undefined ? undefined : { key, may: (name) => MAIN_REQUESTS.includes(name) };
        },
        call,
      ),
    mainPath: () => mainPage,
    opened: () => workspace.restore(),
    lost: () => workspace.windows.forget(),
    savedBounds: () => config.workspace.windows.main,
    saveBounds(bounds) {
      config.workspace.windows.main = bounds;
      save.quietly();
    },
    isQuitting,
    push,
    hasTray: () => notices.tray.standing,
    quit: () => void quit(),
    pageChanged: readiness.reset,
    isReady: () => readiness.ready,
    failed: readiness.recover,
    focused() {
      chat.rooms.markRead();
      push();
    },
  });

  const notices = createNotices({
    config,
    system,
    t,
    desk,
    chat,
    workspace,
    push,
    openUpdates,
    showAll,
    isQuitting,
    isReady: () => readiness.ready,
    quit: () => void quit(),
  });

  shutdown.add('settings', () => log('shutdown'));
  shutdown.add('settings', save);
  shutdown.add('tray', notices.tray.destroy);
  // Closed, and not just ended with their browser, pages hand over what was typed a moment ago.
  shutdown.add('windows', () => Promise.all([workspace.windows.destroy(), desk.main?.close()]));
  shutdown.add('timers', readiness.stop);
  shutdown.add('timers', chat.rooms.stop);
  shutdown.add('chat', () => chat.link.close());
  shutdown.add('browsers', browsers.stop);
  shutdown.add('shell', desk.quit);
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, () => void quit());

  setLoginItem();
  entries.takeLinks();
  // A full disk is no reason to stay away.
  save.quietly();
  if (!preview) {
    const failed = () => log('browser-bootstrap-unavailable');
    registerQuietly(() => register(PROGRAM, dataDir, system.identities), failed);
  }
  let hidden = options.hidden && !settings.browserSetupPending;
  given.onSecondStart((args) => {
    if (args.includes('--quit-for-update')) return void quit();
    if (linksIn(args).filter(links.activate).length > 0) return;
    // The window may not be there yet.
    hidden = false;
    showAll();
  });
  await desk.open();
  if (!preview) void bundles.refresh(fetch);
  for (const link of options.links) links.activate(link);
  if (!hidden) await desk.show();
  chat.rooms.rebuild();
  log('window-ready');

  const relayPort = preview ? 0 : options.relayPort;
  await connect({ config, browsers, chat, fetch, system, shutdown, t, relayPort, save: save.quietly });
  log('connections-started');
}

/** Without its name in the task bar, or unknown to the browsers, the app still works. The next start tries again. */
function registerQuietly(register: () => unknown, failed = () => {}): void {
  try {
    register();
  } catch {
    failed();
  }
}
