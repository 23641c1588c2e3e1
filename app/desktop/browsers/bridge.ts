// Where browser extensions report their tabs and take commands: a listener that only this machine reaches.
// Being on this machine proves nothing, though. The caller must be an extension and must know the pairing token.

import { timingSafeEqual } from 'node:crypto';
import { type Knock, type LocalSocket, listenLocally } from '../../../platform/network/local-listener.ts';
import { timers } from '../../../platform/time/timers.ts';
import { LONGEST_ADDRESS } from '../../shared/addresses/address-text.ts';
import type { SanitizedTab } from '../../shared/addresses/url-privacy.ts';
import type { FromExtension, Platform, UntrustedMessage } from '../../shared/browsers/extension-messages.ts';
import { GAVE_UP } from '../../shared/browsers/extension-protocol.ts';
import { normalizePairing } from '../../shared/browsers/pairing.ts';
import { sectionIn } from '../../shared/browsers/target-section.ts';
import { BRIDGE_PORT } from '../../shared/build-settings.ts';
import { isRecord } from '../../shared/is-record.ts';
import { type BridgeClock, BridgeConnection } from './bridge-connection.ts';
import { createBrowserHub } from './browser-hub.ts';
import { type BrowserSnapshot, isTabId, readSnapshot } from './browser-snapshot.ts';

const MOST_CONNECTIONS = 20;
const LARGEST_MESSAGE = 2 * 1024 * 1024;
const SIGN_IN = 5000;
/** How long a stranger keeps its place when others wait for one. */
const GRACE = 1000;
const HEARTBEAT = 20_000;
const MOST_ALLOWED = 500;
const EXTENSION = /^(?:chrome-extension:\/\/[a-p]{32}|moz-extension:\/\/[0-9a-f-]{36})$/;
const REQUEST = /^[0-9a-f]{32}$/;
const isRequestId = (id: unknown): id is string => typeof id === 'string' && REQUEST.test(id);

export type OpenTarget = SanitizedTab & { readonly view: 'layer' | 'chat'; readonly section: string };

export interface BridgeOptions {
  readonly port?: number;
  getToken(): string;
  /** A browser's tabs, or its name, are new. */
  onTabs(key: string, snapshot: BrowserSnapshot): void;
  /** A browser that `returns` has only given up this connection. */
  onDisconnect(key: string, connection: object, returns: boolean): void;
  onOpenTarget?(target: OpenTarget): Promise<boolean>;
  onWebLogin?(challenge: string): Promise<{ readonly ok: boolean; readonly ticket?: unknown }>;
  /** The version of the extension that the app keeps for this kind of browser. */
  getPluginPackage?(platform: Platform): string | null;
  getStatus?(): object;
  identifyBrowser?(peerPort: number, localPort: number): Promise<string | undefined>;
  onFault?(error: Error): void;
  onClosed?(): void;
}

export interface Bridge {
  readonly port: number;
  isListening(): boolean;
  /** True when the browser did it. */
  setTabVisibility(key: string, tab: unknown, visible: unknown): Promise<boolean>;
  updatePlugin(key: string): Promise<boolean>;
  /** Says of which tabs the extension may tell that the user is there. */
  setPresencePolicy(key: string, tabs: readonly unknown[]): void;
  /** Ends all connections, because the pairing token is a new one. */
  revoke(): void;
  close(): Promise<void>;
}

type Message = UntrustedMessage<FromExtension>;
type Of<Type extends Message['type']> = Extract<Message, { readonly type: Type }>;

const realClock: BridgeClock = { ...timers, now: Date.now, steady: () => performance.now() };

export async function createBridge(options: BridgeOptions, clock: BridgeClock = realClock): Promise<Bridge> {
  const connections = new Set<BridgeConnection>();
  const hub = createBrowserHub(connections, clock);
  /** After a break there may be two connections of one browser: the older one is only not closed yet. */
  const find = (test: (connection: BridgeConnection) => boolean) =>
    [...connections].findLast((connection) => connection.ready && test(connection));

  const setTabVisibility: Bridge['setTabVisibility'] = async (key, tab, visible) => {
    const target = find((connection) => connection.key === key && connection.snapshot?.controls === true);
    const isProtected = target?.snapshot?.tabs.some(({ id, privacyRestricted }) => id === tab && privacyRestricted);
    if (!target || isProtected || !isTabId(tab) || typeof visible !== 'boolean') return false;
    return target.command({ type: 'tab-visibility', tabId: tab, visible });
  };
  const updatePlugin: Bridge['updatePlugin'] = async (key) => {
    const target = find((connection) => connection.key === key && connection.snapshot?.updateControl === true);
    return target ? target.command({ type: 'plugin-update' }) : false;
  };

  function connect(socket: LocalSocket, { origin = '', peerPort }: Knock): void {
    const connection = new BridgeConnection(socket, { origin, peerPort }, clock);
    connections.add(connection);
    const endSignIn = clock.after(SIGN_IN, () => connection.close());
    socket.on('pong', () => {
      connection.alive = true;
    });
    socket.on('message', (data) => {
      // What still comes from a connection that is being closed no longer counts.
      if (!connection.open) return;
      const message = connection.mayTalk() ? parseJson(String(data)) : undefined;
      if (message === undefined) connection.close();
      else if (!isRecord(message)) return;
      else if (connection.key !== undefined) receive(connection, message as Message);
      else if (signIn(connection, message as Of<'auth'>)) endSignIn();
    });
    socket.on('close', (code) => {
      endSignIn();
      connections.delete(connection);
      connection.ended();
      if (connection.key !== undefined) options.onDisconnect(connection.key, connection, code === GAVE_UP);
      hub.changed();
    });
  }

  function signIn(connection: BridgeConnection, { type, token, clientId }: Of<'auth'>): boolean {
    if (type !== 'auth' || !sameToken(token, options.getToken())) {
      connection.close('Code does not match this app');
      return false;
    }
    if (typeof clientId !== 'string' || !/^[A-Za-z0-9-]{8,64}$/.test(clientId)) {
      connection.close();
      return false;
    }
    connection.key = `${connection.origin}:${clientId}`;
    void identify(connection);
    connection.send({ type: 'ready' });
    return true;
  }

  async function identify(connection: BridgeConnection): Promise<void> {
    const name = await options.identifyBrowser?.(connection.peerPort, listener.port).catch(() => undefined);
    if (!name || !connection.ready) return;
    connection.browserName = name;
    const { snapshot } = connection;
    if (snapshot && snapshot.name !== name) report(connection, { ...snapshot, name, at: clock.now() });
  }

  function report(connection: BridgeConnection, snapshot: BrowserSnapshot): void {
    connection.snapshot = snapshot;
    options.onTabs(connection.key ?? '', snapshot);
    hub.changed();
  }

  /** Messages of other types come from newer extensions, and are left alone. */
  function receive(connection: BridgeConnection, message: Message): void {
    const { type } = message;
    if (type === 'ping') connection.send({ type: 'pong' });
    else if (type === 'web-hub') hub.subscribe(connection, message.enabled === true, message.refresh === true);
    else if (type === 'control-result') connection.answered(message.requestId, message.ok === true);
    else if (type === 'tabs') {
      const { browserName, snapshot: before } = connection;
      const snapshot = readSnapshot(message, { browserName, connection, before, now: clock.now() });
      if (snapshot) report(connection, snapshot);
    } else if (type === 'open-target') void openTarget(connection, message);
    else if (type === 'plugin-package') answerPackage(connection, message);
    else if (type === 'web-login') void answerLogin(connection, message);
    else if (type === 'web-control') void answerControl(connection, message);
  }

  function answerPackage(connection: BridgeConnection, { requestId, platform }: Of<'plugin-package'>): void {
    if (!isRequestId(requestId) || (platform !== 'chromium' && platform !== 'firefox')) return;
    const version = options.getPluginPackage?.(platform) ?? null;
    connection.send({ type: 'web-control-result', requestId, ok: Boolean(version), version });
  }

  async function answerLogin(connection: BridgeConnection, { requestId, challenge }: Of<'web-login'>): Promise<void> {
    if (!isRequestId(requestId) || typeof challenge !== 'string' || !/^[0-9a-f]{64}$/.test(challenge)) return;
    const refused = { ok: false, ticket: undefined };
    const { ok, ticket } = (await options.onWebLogin?.(challenge).catch(() => refused)) ?? refused;
    connection.send({ type: 'web-login-result', requestId, ok: ok === true, ...(ok === true ? { ticket } : {}) });
  }

  /** A page of the web app, in one browser, sends a command to another: only to one whose user allows that. */
  async function answerControl(connection: BridgeConnection, message: Of<'web-control'>): Promise<void> {
    const { requestId, clientId, action, tabId, visible } = message;
    if (!isRequestId(requestId) || typeof clientId !== 'string') return;
    const target = find((other) => other.clientId === clientId && other.snapshot?.webAllowed === true)?.key;
    let ok = false;
    if (target && action === 'visibility') ok = await setTabVisibility(target, tabId, visible);
    else if (target && action === 'plugin-update') ok = await updatePlugin(target);
    connection.send({ type: 'web-control-result', requestId, ok });
  }

  async function openTarget(connection: BridgeConnection, message: Of<'open-target'>): Promise<void> {
    const { requestId, url, view, section } = message;
    if (typeof requestId !== 'string' || requestId.length >= 80 || typeof url !== 'string') return;
    if ((view !== 'layer' && view !== 'chat') || url.length > LONGEST_ADDRESS) return;
    const tab = connection.snapshot?.tabs.find((each) => each.url === url && each.visible && !each.privacyRestricted);
    const answer = (ok: boolean) => connection.send({ type: 'open-target-result', requestId, ok });
    if (!tab) return answer(false);
    try {
      answer((await options.onOpenTarget?.({ ...tab, view, section: sectionIn(section) })) === true);
    } catch {
      // The extension stops waiting by itself, and opens the page in its own way.
    }
  }

  /** Twenty programs that prove nothing must not keep the user's browsers out. */
  function hasRoom(): boolean {
    if (connections.size < MOST_CONNECTIONS) return true;
    const latest = clock.steady() - GRACE;
    const stranger = [...connections].find(({ key, since }) => key === undefined && since <= latest);
    if (!stranger) return false;
    connections.delete(stranger);
    stranger.terminate();
    return true;
  }

  const endHeartbeat = clock.every(HEARTBEAT, () => {
    for (const connection of connections) {
      if (connection.alive) connection.ping();
      else connection.terminate();
    }
  });
  const stop = () => {
    endHeartbeat();
    hub.stop();
  };
  const listener = await listenLocally({
    port: options.port ?? BRIDGE_PORT,
    maxPayload: LARGEST_MESSAGE,
    answer({ method, path, origin }) {
      if (method !== 'GET' || path !== '/health' || origin !== undefined) return undefined;
      return { service: 'tivora-local', ready: true, ...options.getStatus?.() };
    },
    admits: ({ path, origin = '' }) => EXTENSION.test(origin) && path === '/browser' && hasRoom(),
    connected: connect,
    failed: (error) => options.onFault?.(error),
    closed: () => options.onClosed?.(),
  }).catch((error: unknown) => {
    stop();
    throw error;
  });

  return {
    port: listener.port,
    isListening: () => listener.listening,
    setTabVisibility,
    updatePlugin,
    setPresencePolicy(key, tabs) {
      const allowed = tabs.filter(isTabId).slice(0, MOST_ALLOWED);
      find((connection) => connection.key === key)?.allow(allowed);
    },
    revoke() {
      for (const connection of connections) connection.close('Pairing changed');
    },
    async close() {
      stop();
      await listener.close();
    },
  };
}

/** Nothing for a text that isn't JSON. */
function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

function sameToken(shown: unknown, own: string): boolean {
  const [theirs, ours] = [normalizePairing(shown), normalizePairing(own)];
  if (theirs === undefined || theirs.length !== ours?.length) return false;
  return timingSafeEqual(Buffer.from(theirs), Buffer.from(ours));
}
