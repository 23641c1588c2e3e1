// The messages' way to the server: through the main process, or straight from a page on the web.
import { fieldsOf, isRecord } from '../../../shared/is-record.ts';
import { isUnanswered, UserError } from '../../../shared/user-error.ts';
import { type AskByFetch, openAskByFetch, type ServerReply } from '../../ask-by-fetch.ts';
import type { MessageBridge } from './host.ts';

export type AskServer = (body: object) => Promise<ServerReply>;

/** The status of the server's refusal. */
export const statusOf = (error: unknown): number | undefined => (error instanceof UserError ? error.status : undefined);

export const askThrough =
  (bridge: MessageBridge): AskServer =>
  async (body) => {
    const reply = await bridge.call('layer-request', body);
    if (isRecord(reply) && reply.ok === true) return reply;
    const { status, error } = fieldsOf(reply);
    throw UserError.of(String(error ?? ''), typeof status === 'number' ? { status } : {});
  };

/** The address of a server's file: beside the page, or where a preview says that the server's files are. */
function addressOf(file: string): string {
  const preview = document.querySelector<HTMLMetaElement>('meta[name="tivora-preview-base"]')?.content;
  return new URL(file, new URL(preview ?? './', location.href)).href;
}

export interface Website {
  readonly ask: AskServer;
  /** Nobody is signed in here, as far as the server has told. */
  readonly isGuest: boolean;
}

export function askFromWebsite(send: typeof fetch | undefined): Website {
  /** Asks for whoever is signed in here. Nothing until the server has told who that is, and again once it refuses. */
  let signedInAsk: AskByFetch | undefined;

  async function begin(): Promise<AskByFetch> {
    const ask = openAskByFetch({ fetch: send });
    try {
      await ask(addressOf('auth.php'), { action: 'me' });
      signedInAsk = ask;
    } catch (error) {
      if (isUnanswered(error)) throw error;
    }
    return ask;
  }

  return {
    get isGuest() {
      return signedInAsk === undefined;
    },
    async ask(body) {
      const ask = signedInAsk ?? (await begin());
      try {
        return await ask(addressOf('layers.php'), body);
      } catch (error) {
        if ([401, 403].includes(statusOf(error) ?? 0)) signedInAsk = undefined;
        throw error;
      }
    },
  };
}
