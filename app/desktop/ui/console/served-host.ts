// What the app does for the console in its own window, done by a browser: the server is asked by the page itself, as
// whoever is signed in there.
import { openAskByFetch, type ServerReply } from '../../../page/ask-by-fetch.ts';
import { signOuts } from '../../../page/sign-outs.ts';
import {
  CONSOLE_PLACES,
  CONSOLE_SIGN_IN,
  isProjectChat,
  profileLink,
  protectedPage,
} from '../../../shared/console/served.ts';
import { UserError } from '../../../shared/user-error.ts';

const SIGNED_OUT = 401;
/**
 * Milliseconds until a request is given up. The page tells its reader long before that it takes a while, and that the
 * request goes on: reading all pages anew, or a command on the server, may need it.
 */
const TIMEOUT = 120_000;

export const isServed = (): boolean => CONSOLE_PLACES.some((place) => location.pathname.startsWith(place));

/**
 * Leaves for the sign-in. Nothing of the page stays: neither until the next one is there, nor for anyone who goes back.
 */
function leave(): void {
  document.body.replaceChildren();
  location.replace(`${CONSOLE_SIGN_IN}?page=${location.hash.slice(1)}`);
}

/** Leaves the page when another tab signs out, or when the browser brings the page back from its memory. */
export function followSignOuts(): void {
  signOuts().hear(leave);
  window.addEventListener('pageshow', ({ persisted }) => persisted && location.reload());
}

export function createServedHost(ask = openAskByFetch()) {
  /** The answer that says who is signed in. It brings the word that all other questions need. */
  let signedInReply: Promise<ServerReply> | undefined;
  function learn(): Promise<ServerReply> {
    const asked = ask('/auth.php', { action: 'me' });
    signedInReply = asked;
    // A lost answer isn't remembered: whoever asks next tries again.
    asked.catch(() => {
      if (signedInReply === asked) signedInReply = undefined;
    });
    return asked;
  }
  async function request(fields: unknown): Promise<ServerReply> {
    await (signedInReply ?? learn());
    return ask('/layers.php', fields as object, { signal: AbortSignal.timeout(TIMEOUT) });
  }
  const calls: Readonly<Record<string, (value: unknown) => Promise<ServerReply>>> = {
    request,
    async state() {
      const { user } = await learn();
      return { ok: true, username: (user as { username: string }).username };
    },
    async profile(id) {
      const link = profileLink(id);
      if (link) window.open(link, '_blank', 'noopener');
      return { ok: link !== undefined };
    },
    async protected(value) {
      location.hash = protectedPage((value as { page?: unknown } | undefined)?.page);
      return { ok: true };
    },
    async 'project-chat'() {
      const { url } = await request({ action: 'admin-project-chat' });
      if (!isProjectChat(url)) throw UserError.of('Projektchat nicht verfügbar.');
      // The program may take long to open: this page stays, and the app's own window hears of it.
      window.open(url, '_blank', 'noopener');
      return { ok: true };
    },
    async 'sign-out'() {
      try {
        await (signedInReply ?? learn());
        await ask('/auth.php', { action: 'logout' });
      } catch (error) {
        // The sign-in has ended by itself already.
        if ((error as UserError).status !== SIGNED_OUT) throw error;
      }
      signOuts().tell();
      leave();
      return { ok: true };
    },
  };
  return {
    async call(name: string, value?: unknown): Promise<ServerReply> {
      const run = calls[name];
      if (!run) throw UserError.of('Das geht nur in der Tivora-App.');
      return run(value);
    },
  };
}
