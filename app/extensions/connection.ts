// The connection to the app on this machine: pairing, one socket, and the way back after every loss, each time after a
// longer wait (backoff).
//
//   idle ──▶ connecting ──ready──▶ authenticated ──▶ lost ──delay──▶ connecting
//    ▲                                                │
//    └── paused, switched off, not paired ◀──restart──┘
import type {
  BrowserCommand,
  FromApp,
  FromExtension,
  UntrustedMessage,
} from '../shared/browsers/extension-messages.ts';
import { GAVE_UP } from '../shared/browsers/extension-protocol.ts';
import { NATIVE_HOST } from '../shared/build-settings.ts';
import { recordIn } from '../shared/is-record.ts';
import type { BrowserApi } from './browser-api.ts';
import { type Build, isSharing } from './builds.ts';
import { type Environment, isReachable, LONGEST_ANSWER } from './environment.ts';
import type { HiddenTabs } from './hidden-tabs.ts';
import type { Identity } from './identity.ts';
import { type Link, liveSocket } from './link.ts';
import { createOutbox } from './outbox.ts';
import type { Plugin } from './plugin.ts';
import type { Protocol } from './protocol.ts';
import type { Status, WriteStatus } from './status.ts';
import type { Tabs } from './tabs.ts';

const BETWEEN_HOST_CALLS = 30_000;
const PING = 15_000;
const IDLE_TIMEOUT = 45_000;
/** Browsers refuse the standard's own code for this to scripts. */
const UNSUPPORTED = 3002;
const REFUSED = 1008;
const LONGEST_ID = 80;
const BETWEEN_REFRESHES = 1000;

export interface ConnectionParts {
  readonly api: BrowserApi;
  readonly build: Build;
  readonly address: string;
  readonly link: Link;
  readonly hidden: HiddenTabs;
  readonly identity: Identity;
  readonly protocol: Protocol;
  readonly status: WriteStatus;
  readonly tabs: Tabs;
  plugin(): Plugin;
}

const tokenIn = (value: unknown) =>
  typeof value === 'string' && /^(?:[0-9a-f]{32}|[0-9a-f]{64})$/.test(value) ? value : undefined;

export function createConnection(parts: ConnectionParts, environment: Environment) {
  const { api, build, address, link, hidden, identity, protocol, status, tabs, plugin } = parts;
  let currentAttempt: Promise<void> | undefined;
  let failures = 0;
  let nextAttempt = 0;
  let hostAsked = Number.NEGATIVE_INFINITY;
  /** The app refused our token: its native host may know the new one. */
  let repair = false;
  let heardAt = 0;
  let refreshed = 0;
  let stopRetry: (() => void) | undefined;
  let stopWaiting: (() => void) | undefined;
  let stopPings: (() => void) | undefined;

  /**
   * Connects, unless a delay still counts. Ends when the attempt of this moment, if there is one, has told how it
   * stands.
   */
  async function connect(): Promise<void> {
    if (!currentAttempt && !link.socket && environment.now() >= nextAttempt) currentAttempt = tryOnce();
    await currentAttempt;
  }

  async function tryOnce(): Promise<void> {
    const { generation } = link;
    try {
      await attempt(() => generation !== link.generation);
    } catch {
      if (generation === link.generation && link.enabled) {
        void status('offline');
        retryLater();
      }
    } finally {
      currentAttempt = undefined;
      link.settings.resolve();
      // A restart during this attempt found it running, and left the next one to it.
      if (generation !== link.generation) void connect();
    }
  }

  async function attempt(hasRestarted: () => boolean): Promise<void> {
    const keys = ['grantSetupComplete', 'enabled', 'nativeEnabled', 'followEnabled', 'pairingToken', 'hiddenTabIds'];
    const storedSettings = await api.storage.local.get(keys);
    if (hasRestarted()) return;
    link.enabled = isSharing(build, storedSettings);
    link.followEnabled = storedSettings.followEnabled !== false;
    hidden.restore(storedSettings.hiddenTabIds);
    link.settings.resolve();
    await identity.identify();
    if (hasRestarted()) return;
    // Titles are noticed without the app as well: pages of the web app may see the tabs.
    void tabs.noticeTitles();
    if (build.asksFirst && storedSettings.nativeEnabled === false) return void status('native-off');
    if (!link.enabled) return void status('paused');

    let token = tokenIn(storedSettings.pairingToken);
    if ((!token || repair) && Math.abs(environment.now() - hostAsked) > BETWEEN_HOST_CALLS) {
      hostAsked = environment.now();
      repair = false;
      const fresh = await askHost();
      if (hasRestarted()) return;
      if (fresh) await api.storage.local.set({ pairingToken: fresh });
      token = fresh ?? token;
    }
    if (hasRestarted()) return;
    if (!token) {
      void status('unpaired');
      return retryLater();
    }
    const clientId = await identity.clientId();
    // Where a socket that fails makes the next ones wait, none is opened in vain.
    const isAppThere = !build.delaysSockets || (await isReachable(environment, address.replace('ws:', 'http:')));
    if (hasRestarted()) return;
    if (!isAppThere) return lost('offline');
    const told = status('connecting');
    open(token, clientId);
    await told;
  }

  /**
   * Asks the app's native host for the token. Silent when that fails: the user can still type the code that the app
   * shows.
   */
  async function askHost(): Promise<string | undefined> {
    const reply = await api.runtime.sendNativeMessage(NATIVE_HOST, { type: 'pair' }).catch(() => undefined);
    const { ok, token } = (reply ?? {}) as { ok?: unknown; token?: unknown };
    return ok === true ? tokenIn(token) : undefined;
  }

  function open(token: string, clientId: string): void {
    const socket = environment.open(address);
    link.socket = socket;
    link.say = createOutbox(socket, environment);
    const isCurrent = () => link.socket === socket;
    stopWaiting = environment.after(LONGEST_ANSWER, () => {
      if (isCurrent()) giveUp(GAVE_UP, 'App did not answer');
    });
    socket.addEventListener('open', () => {
      if (isCurrent()) link.say({ type: 'auth', ...protocol.metadata(), token, clientId });
    });
    socket.addEventListener('message', ({ data }) => {
      if (isCurrent() && typeof data === 'string') hear(socket, data);
    });
    socket.addEventListener('close', ({ code }) => {
      if (isCurrent()) lost(code === REFUSED ? 'bad-token' : 'offline');
    });
  }

  function hear(socket: WebSocket, text: string): void {
    const received = recordIn(text);
    if (typeof received?.type !== 'string') return;
    heardAt = environment.now();
    if (!protocol.compatible(received.protocolVersion)) {
      giveUp(UNSUPPORTED, 'Unsupported Tivora protocol', 'protocol-mismatch');
      return;
    }
    const message = received as UntrustedMessage<FromApp>;
    if (message.type === 'ready') void welcome(socket);
    if (!link.authenticated) return;
    const { type } = message;
    if (type === 'tab-visibility' || type === 'plugin-update') void obey(socket, message);
    else if (type === 'presence-policy') void plugin().setPolicy('native', message.allowed ?? undefined);
    else if (type === 'browser-hub-refresh') refresh();
    else if (type === 'open-target-result') plugin().targetResult(message);
    else if (type !== 'pong' && type !== 'ready') plugin().hubMessage(message);
  }

  /** Tells how things are here now, when another browser's web app wants to see it. */
  function refresh(): void {
    if (!plugin().webAllowed() || Math.abs(environment.now() - refreshed) < BETWEEN_REFRESHES) return;
    refreshed = environment.now();
    void tabs.snapshot();
  }

  async function obey(
    socket: WebSocket,
    command: UntrustedMessage<BrowserCommand & { requestId: string }>,
  ): Promise<void> {
    const { requestId } = command;
    if (typeof requestId !== 'string' || requestId.length >= LONGEST_ID) return;
    const ok =
      command.type === 'tab-visibility'
        ? await tabs.setVisibility(command.tabId, command.visible)
        : await api.tabs.create({ url: api.runtime.getURL('popup.html#plugin-update') }).then(
            () => true,
            () => false,
          );
    if (link.socket === socket) link.say({ type: 'control-result', requestId, ok });
  }

  async function welcome(socket: WebSocket): Promise<void> {
    stopWaiting?.();
    stopPings?.();
    link.authenticated = true;
    failures = 0;
    nextAttempt = 0;
    stopPings = environment.every(PING, () => {
      if (isSilent()) return giveUp(GAVE_UP, 'Connection heartbeat expired');
      link.say({ type: 'ping' });
      // Messages keep Chromium's worker running; Firefox counts only calls of its own interface.
      void api.runtime.getPlatformInfo();
    });
    refreshed = 0;
    // The first report says already whether the web app may see it.
    await plugin().ready();
    if (link.socket !== socket) return;
    plugin().hubSubscribe();
    await tabs.snapshot();
  }

  const isSilent = () => liveSocket(link) !== undefined && Math.abs(environment.now() - heardAt) > IDLE_TIMEOUT;

  /** Ends the connection without the other side's farewell: one that we gave up is shown as lost at once. */
  function giveUp(code: number, reason: string, why: Status = 'offline'): void {
    const { socket } = link;
    lost(why);
    socket?.close(code, reason);
  }

  function disconnect(): void {
    link.socket = undefined;
    link.authenticated = false;
    stopWaiting?.();
    stopPings?.();
    tabs.cancel();
    plugin().hubMessage({ type: 'browser-hub', browsers: [] });
  }

  /** The app keeps back no tabs any more. */
  const dropPolicy = () => void plugin().setPolicy('native', null);

  function lost(why: Status): void {
    // After the machine's sleep, the app is back with the next attempt: whoever has paused there stays hidden until then.
    if (!link.authenticated) dropPolicy();
    disconnect();
    if (why === 'bad-token') repair = true;
    void status(why);
    retryLater();
    // Pages of the web app still hear of the tabs.
    tabs.schedule();
  }

  function retryLater(): void {
    if (!link.enabled) return;
    stopRetry?.();
    const delay = build.reconnectDelays[failures] ?? build.reconnectDelays.at(-1) ?? 0;
    failures++;
    nextAttempt = environment.now() + delay;
    stopRetry = environment.after(delay, () => {
      // Timers may come a moment early.
      nextAttempt = 0;
      void connect();
    });
  }

  function startOver(): void {
    failures = 0;
    nextAttempt = 0;
    stopRetry?.();
  }

  return {
    connect,
    /**
     * Runs when the settings have changed: the app forgets this browser's tabs at once, and hears of it again if it
     * may.
     */
    restart(): void {
      const { socket } = link;
      const live = liveSocket(link);
      link.generation++;
      link.enabled = false;
      startOver();
      disconnect();
      dropPolicy();
      if (live) live.send(JSON.stringify({ type: 'tabs', browser: identity.name(), tabs: [] } satisfies FromExtension));
      socket?.close();
      void connect();
    },
    /** Runs from time to time, and keeps to the delays. */
    check(): void {
      if (isSilent()) giveUp(GAVE_UP, 'Connection heartbeat expired');
      else void connect();
      tabs.schedule();
    },
    /** Connects without any delay: there is reason to believe that it works now. */
    async resume(): Promise<void> {
      if (!link.enabled) return;
      if (isSilent()) giveUp(GAVE_UP, 'Connection heartbeat expired');
      if (link.socket) return;
      nextAttempt = 0;
      await connect();
    },
  };
}
