// Brings the help's questions to the server, because its page can't ask by itself. Only named fields go out. The server
// knows who asks by a cookie, and by a word that has to come with it; both live in memory alone.
import { type Fetch, HttpError, type HttpReply, succeeded } from '../../../platform/network/client.ts';
import { isToken } from '../../shared/account/account-limits.ts';
import { MAKER_BARE_HOST, MAKER_HOST, PRODUCT_HOST } from '../../shared/build-settings.ts';
import { isRecord, recordIn } from '../../shared/is-record.ts';
import type { Reply } from '../../shared/requests.ts';
import { HELP_ACTIONS, HELP_COOKIE, type HelpAction, LONGEST_RECORDING } from '../../shared/support/help.ts';
import { refusalIn, UserError } from '../../shared/user-error.ts';
import type { AccountSession } from '../settings/account-session.ts';

const HOSTS: readonly string[] = [PRODUCT_HOST, MAKER_HOST, MAKER_BARE_HOST];
const PATH = /^(?:\/(?:review\.php\/c|app\/preview)\/[a-z0-9.-]{3,80})?\/(?:api|layers|auth)\.php$/;
const TIMEOUT = 35_000;
const REPLY_LIMIT = 131_072;
const QUESTION_LENGTH = 11_000;

const COOKIE = new RegExp(`(?:^|,)\\s*(${HELP_COOKIE}=[0-9a-f]{48})(?=;|$)`, 'g');
const UNREACHABLE = 'Produkthilfe derzeit nicht erreichbar.';
const UNSOUND = 'Ungültige Antwort der Produkthilfe.';

/** What each action takes along of what the page hands over. */
const FIELDS: Readonly<Record<HelpAction, readonly string[]>> = {
  status: ['language'],
  ask: ['language', 'question', 'history', 'communityCursor'],
  transcribe: ['language', 'audioWavBase64'],
};

export function helpEndpoint(serverUrl: string): string {
  const url = URL.parse(serverUrl);
  const { protocol, hostname = '', port, username, password, pathname = '' } = url ?? {};
  if (protocol !== 'https:' || !HOSTS.includes(hostname) || port || username || password || /[?#]/.test(serverUrl)) {
    throw new UserError('Produkthilfe benötigt den eingerichteten Tivora-Server.');
  }
  if (!PATH.test(pathname)) throw new UserError('Nicht erlaubter Hilfe-Endpunkt.');
  return new URL('auth.php', serverUrl).href;
}

export interface HelpCaller {
  readonly serverUrl: string;
  /** Who is signed in at this very server. */
  readonly session: AccountSession | undefined;
}

/** Never fails: what went wrong is the reply. */
export type AskHelp = (input: unknown, caller: HelpCaller) => Promise<Reply>;

interface HelpSession {
  readonly cookie?: string;
  readonly csrf?: string;
}

export function createHelpClient(fetch: Fetch): AskHelp {
  const sessionByEndpoint = new Map<string, HelpSession>();

  async function send(endpoint: string, body: object, { token = '', transcribes = false } = {}) {
    const { cookie, csrf } = sessionByEndpoint.get(endpoint) ?? {};
    const reply = await fetch({
      url: endpoint,
      method: 'POST',
      headers: {
        'Content-Type': 'application/json',
        'Cache-Control': 'no-store',
        ...(token && { Authorization: `Bearer ${token}` }),
        ...(transcribes && { 'X-Tivora-Help-Action': 'transcribe' }),
        ...(cookie && { Cookie: cookie }),
        ...(csrf && { 'X-Tivora-Help-CSRF': csrf }),
      },
      body: JSON.stringify(body),
      timeout: TIMEOUT,
      limit: REPLY_LIMIT,
    });
    const learn = (more: HelpSession) =>
      sessionByEndpoint.set(endpoint, { ...sessionByEndpoint.get(endpoint), ...more });
    // A refusal may bring the cookie that the next attempt needs.
    const newCookie = [...(reply.headers['set-cookie'] ?? '').matchAll(COOKIE)].at(-1)?.[1];
    if (newCookie) learn({ cookie: newCookie });
    const replyBody = soundReply(reply, token);
    if (replyBody.csrf) {
      if (!isToken(replyBody.csrf)) throw new UserError('Ungültige Bestätigung der Produkthilfe.');
      learn({ csrf: replyBody.csrf });
    }
    if (!succeeded(reply) || replyBody.ok !== true) {
      throw UserError.of(refusalIn(replyBody.error) ?? UNREACHABLE);
    }
    return { ...replyBody, ok: true as const, documentationBase: new URL('./', endpoint).href };
  }

  async function ask(input: unknown, { serverUrl, session }: HelpCaller): Promise<Reply> {
    const action = isRecord(input) ? HELP_ACTIONS.find((name) => name === input.action) : undefined;
    const longest = action === 'transcribe' ? LONGEST_RECORDING : QUESTION_LENGTH;
    if (!isRecord(input) || !action || JSON.stringify(input).length > longest) {
      throw new UserError('Ungültige Hilfefrage.');
    }
    const endpoint = helpEndpoint(serverUrl);
    const token = action === 'ask' && session ? session.token : '';
    if (token && !isToken(token)) throw new UserError('Die Kontoanmeldung für die Produkthilfe ist ungültig.');
    if (action !== 'status' && !sessionByEndpoint.get(endpoint)?.csrf) {
      await send(endpoint, { action: 'help-assistant-status', surface: 'pcapp' });
    }
    const fields = FIELDS[action].flatMap((name) => (input[name] === undefined ? [] : [[name, input[name]]]));
    const body = { action: `help-assistant-${action}`, surface: 'pcapp', ...Object.fromEntries(fields) };
    return send(endpoint, body, { token, transcribes: action === 'transcribe' });
  }

  return async (input, caller) => {
    try {
      return await ask(input, caller);
    } catch (error) {
      if (error instanceof UserError) return { ok: false, error: error.message };
      if (!(error instanceof HttpError)) throw error;
      return { ok: false, error: error.problem === 'too-big' ? 'Antwort zu groß.' : UNREACHABLE };
    }
  };
}

/** The reply as a record. It never tells the token back, whatever it says. */
function soundReply({ status, body }: HttpReply, token: string): Readonly<Record<string, unknown>> {
  if (status >= 300 && status < 400) throw new UserError(UNREACHABLE);
  if (body.length === 0) throw new UserError('Leere Antwort der Produkthilfe.');
  let text: string;
  try {
    text = new TextDecoder('utf-8', { fatal: true }).decode(body);
  } catch {
    throw new UserError(UNSOUND);
  }
  const said = recordIn(text);
  // The reply is written anew for this search, so that no escape hides the token.
  if (!said || (token && JSON.stringify(said).includes(token))) throw new UserError(UNSOUND);
  return said;
}
