// The polling transport with what the desktop adds: its keys, and who it is.
import { randomBytes } from 'node:crypto';
import { type Fetch, HttpError, jsonOf } from '../../../platform/network/client.ts';
import { type Timers, timers } from '../../../platform/time/timers.ts';
import type { ClientInfo } from '../../shared/chat/chat-exchange.ts';
import { HttpTransport, TransportError, type TransportHost } from '../../shared/chat/http-transport.ts';
import { releaseInfo } from '../../shared/updates/release-info.ts';

/** How the server tells apps apart: the instance is new with every start. */
const clientInfo: ClientInfo = {
  instance: randomBytes(16).toString('hex'),
  version: releaseInfo.version,
  platform: process.platform,
};

const hostOf = (fetch: Fetch, clock: Timers): TransportHost => ({
  async post({ signal, ...request }) {
    const reply = await fetch({ ...request, method: 'POST', signal: signal as AbortSignal });
    return { status: reply.status, json: jsonOf(reply) };
  },
  createAbort: () => new AbortController(),
  after: clock.after,
  soon: queueMicrotask,
  isTooBig: (error) => error instanceof HttpError && error.problem === 'too-big',
});

export interface DesktopTransportOptions {
  /** The chat server's own key. */
  readonly token: string;
  /** Empty for every server but the one that gave the token. */
  readonly accountToken: string;
  readonly guestKey: string;
  pluginInfo(): readonly ClientInfo[];
}

export class DesktopTransport extends HttpTransport {
  readonly #accountToken: string;

  constructor(url: string, fetch: Fetch, options: DesktopTransportOptions, clock: Timers = timers) {
    const { token, accountToken, guestKey, pluginInfo } = options;
    const account = accountToken ? { Authorization: `Bearer ${accountToken}` } : {};
    const headers = () => ({ 'X-Tivora-Key': token, ...account });
    super(url, hostOf(fetch, clock), { headers, clientInfo, guestKey, pluginInfo });
    this.#accountToken = accountToken;
  }

  override fail(error: TransportError): void {
    const rejected = !this.stopped && this.#accountToken !== '' && error.status === 401 && !error.invalidResponse;
    if (rejected) this.emit('authorization-rejected');
    super.fail(rejected ? new TransportError('Die Anmeldung wird geprüft …', { status: 401 }) : error);
  }
}
