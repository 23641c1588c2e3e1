// The messages' way to the server: through the main process, or straight from a page on the web.
import { isRecord } from '../../../shared/is-record.ts';
import type { MessageBridge } from './host.ts';

const TIMEOUT = 15_000;

/** Whoever refused has a status; who couldn't be reached has none. */
export class Unanswered extends Error {
  readonly status: number | undefined;
  constructor(status?: number) {
    super(`Unanswered: ${status}`);
    this.status = status;
  }
}

export type AskServer = (body: object) => Promise<Readonly<Record<string, unknown>>>;

export const askThrough =
  (bridge: MessageBridge): AskServer =>
  async (body) => {
    const reply = await bridge.call('layer-request', body);
    if (isRecord(reply) && reply.ok === true) return reply;
    throw new Unanswered(isRecord(reply) && typeof reply.status === 'number' ? reply.status : undefined);
  };

/** Beside the page, or where a preview says that the server's files are. */
function addressOf(file: string): string {
  const preview = document.querySelector<HTMLMetaElement>('meta[name="tivora-preview-base"]')?.content;
  return new URL(file, new URL(preview ?? './', location.href)).href;
}

export function askFromWebsite(send: typeof fetch): AskServer {
  /** Shows that it is this page that asks. Unknown until the server has told; empty for who is not signed in. */
  let word: string | undefined;

  async function post(file: string, body: object) {
    const response = await send(addressOf(file), {
      method: 'POST',
      headers: {
        'Content-Type': 'application/json',
        'X-Tivora-Browser': '1',
        ...(word && { 'X-Tivora-CSRF': word }),
      },
      body: JSON.stringify(body),
      credentials: 'same-origin',
      cache: 'no-store',
      redirect: 'error',
      signal: AbortSignal.timeout(TIMEOUT),
    });
    const said: unknown = await response.json();
    return { status: response.status, said: response.ok && isRecord(said) && said.ok === true ? said : undefined };
  }

  return async (body) => {
    if (word === undefined) {
      const { said } = await post('auth.php', { action: 'me' });
      if (said) word = typeof said.csrf === 'string' ? said.csrf : '';
    }
    const { status, said } = await post('layers.php', body);
    if (said) return said;
    if (status === 401 || status === 403) word = undefined;
    throw new Unanswered(status);
  };
}
