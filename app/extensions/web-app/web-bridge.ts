// Between a page of the web app and the extension's worker: passes on what may pass, and answers for both.
//
//   announced ──hello──▶ joined: its nonce marks every word to and from the page
//       ▲                   │
//       └── worker answers nothing: up to three more times ──┘     ended: a newer script took over, or the extension is gone
import type { ProtocolMetadata } from '../../shared/browsers/extension-messages.ts';
import { fieldsOf } from '../../shared/is-record.ts';
import type { Protocol } from '../protocol.ts';
import { PAGE_ACTIONS, type PageAction, type PageRequest } from '../worker-requests.ts';

const FROM_PAGE: readonly unknown[] = ['tivora-web-v2', 'tivora-web'];
const BETWEEN_HELLOS = 300;
const RETRIES = [400, 1000, 2500];
/** Lets a listener hear before the page's own. */
const FIRST = { capture: true };

/** The extension, as its script in a page sees it. */
export interface PageApi {
  readonly runtime: {
    /** Gone when the extension was updated or removed under the page. */
    readonly id?: string | undefined;
    getManifest(): { readonly version: string };
    sendMessage(message: object): Promise<unknown>;
    readonly onMessage: Listeners<(message: unknown, sender: unknown, reply: (value: unknown) => void) => void>;
  };
}
interface Listeners<Listener> {
  addListener(listener: Listener): void;
  removeListener(listener: Listener): void;
}

export interface BridgeEnvironment {
  now(): number;
  after(milliseconds: number, run: () => void): () => void;
}

export type Bridge = { readonly destroy: () => void };
type Fields = Readonly<Record<string, unknown>>;

export function startBridge(page: Window, api: PageApi, protocol: Protocol, environment: BridgeEnvironment): Bridge {
  const { origin } = page.location;
  let nonce = '';
  let helloAt = Number.NEGATIVE_INFINITY;
  let isDead = false;
  let retries = 0;
  let stopRetry: (() => void) | undefined;

  const isGone = () => {
    try {
      return !api.runtime.id;
    } catch {
      return true;
    }
  };

  function post(action: string, fields: Fields = {}, own = nonce): void {
    const known: ProtocolMetadata = protocol.metadata();
    page.postMessage({ ...fields, source: 'tivora-extension', nonce: own, ...known, action }, origin);
  }

  /** Asks the page to say hello. */
  function announce(): void {
    helloAt = Number.NEGATIVE_INFINITY;
    post('bridge-ready');
  }

  function destroy(): void {
    if (isDead) return;
    isDead = true;
    stopRetry?.();
    page.removeEventListener('message', hear, FIRST);
    try {
      api.runtime.onMessage.removeListener(receivePush);
    } catch {
      // The extension is gone, and its listeners with it.
    }
  }

  function end(): void {
    post('disconnected');
    destroy();
  }

  function confirm(): void {
    stopRetry?.();
    stopRetry = undefined;
    retries = 0;
  }

  function failed(action: PageAction) {
    if (isDead) return;
    if (isGone()) return end();
    const wait = RETRIES[retries];
    if (action !== 'hello' || stopRetry || wait === undefined) return;
    retries++;
    stopRetry = environment.after(wait, () => {
      stopRetry = undefined;
      announce();
    });
  }

  function answer(action: PageAction, requestId: unknown, reply: Fields) {
    if (isDead) return;
    const { ok, ticket, errorCode, available } = reply;
    if (action === 'account-login') return post('account-login-result', { requestId, ok: ok === true, ticket });
    if (action === 'plugin-update') return post('plugin-update-result', { requestId, ok: ok === true });
    if (errorCode) return post('protocol-error', { errorCode });
    if (available === true) {
      confirm();
      const { updateControl, clientId, name, version, platform, followEnabled } = reply;
      return post('available', { updateControl, clientId, name, version, platform, followEnabled });
    }
    if (action !== 'hello') return;
    if (available !== false) return failed(action);
    confirm();
    post('disconnected');
  }

  function hear(event: MessageEvent) {
    if (event.source !== page || event.origin !== origin) return;
    const received = fieldsOf(event.data);
    const { source, action, requestId } = received;
    const pageNonce = received.nonce;
    if (!FROM_PAGE.includes(source) || typeof pageNonce !== 'string' || !/^[0-9a-f]{32}$/.test(pageNonce)) return;
    // The message was meant for us alone.
    event.stopImmediatePropagation();
    const pageAction = PAGE_ACTIONS.find((each) => each === action);
    if (!pageAction) return post('protocol-error', { errorCode: 'invalid-request' }, pageNonce);
    if (!protocol.compatible(received.protocolVersion)) {
      return post('protocol-error', { errorCode: 'unsupported-protocol' }, pageNonce);
    }
    if (pageAction === 'hello') {
      nonce = pageNonce;
      const now = environment.now();
      if (Math.abs(now - helloAt) < BETWEEN_HELLOS) return;
      helloAt = now;
    }
    if (pageNonce !== nonce || isDead) return;
    if (isGone()) return end();
    const { tabId, visible, allowed, clientId, challenge } = received;
    const wanted = { tabId, visible, allowed, clientId, challenge };
    const request: PageRequest & ProtocolMetadata = {
      type: 'web-app',
      ...protocol.metadata(),
      action: pageAction,
      ...wanted,
    };
    api.runtime.sendMessage(request).then(
      (reply) => answer(pageAction, requestId, fieldsOf(reply)),
      () => failed(pageAction),
    );
  }

  function receivePush(message: unknown, _: unknown, reply: (value: unknown) => void) {
    const push = fieldsOf(message);
    if (isDead || typeof push.type !== 'string') return;
    reply(api.runtime.getManifest().version);
    const isKnown = protocol.compatible(push.protocolVersion);
    if (push.type === 'bridge-refresh' && isKnown) {
      confirm();
      return announce();
    }
    if (!nonce) return;
    if (!isKnown) return post('protocol-error', { errorCode: 'unsupported-protocol' });
    const { clientId, version, platform, followEnabled, tabs = [], browsers, key } = push;
    if (push.type === 'hub') post('hub', { browsers });
    else if (push.type === 'site-alert') post('site-alert', { key });
    else if (push.type === 'disconnected') post('disconnected');
    else if (push.type === 'tabs') {
      const focus = 'focus' in push ? { focus: push.focus } : {};
      post('tabs', { clientId, version, platform, followEnabled, ...focus, tabs });
    }
  }

  const bridge = { destroy };
  page.addEventListener('message', hear, FIRST);
  try {
    api.runtime.onMessage.addListener(receivePush);
  } catch {
    destroy();
    return bridge;
  }
  announce();
  return bridge;
}
