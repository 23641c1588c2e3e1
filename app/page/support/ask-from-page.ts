// How pages on the web ask the help: straight, with the browser's own cookies.
import { recordIn } from '../../shared/is-record.ts';
import { UserError } from '../../shared/user-error.ts';
import type { HelpHost, HelpReply } from './help-host.ts';

const TIMEOUT = 35_000;
const BRIEFLY = 5000;
const PREVIEW = /^\/(?:review\.php\/c|app\/preview)\/[a-z0-9.-]+\//;
const UNREACHABLE = 'Die Hilfe ist gerade nicht erreichbar. Bitte versuche es erneut.';

/** The endpoint that belongs to a page at this path: beside it in a preview, else at the root. */
export function helpPath(path: string): string {
  const app = /\/app\/r\/\d+\.\d+\.\d+\/desktop\/ui\/[^/]+$/;
  if (app.test(path)) return path.replace(app, '/auth.php');
  if (path.includes('/desktop/ui/')) return path;
  return /\/(?:review\.php\/c|app\/preview)\//.test(path)
    ? `${path.slice(0, path.lastIndexOf('/') + 1)}auth.php`
    : '/auth.php';
}

export function askFromPage(surface: HelpHost['surface']): Pick<HelpHost, 'send' | 'viewer'> {
  let csrf = '';
  const post = (url: string, headers: Readonly<Record<string, string>>, body: object, signal: AbortSignal) =>
    fetch(url, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', 'X-Tivora-Browser': '1', ...headers },
      body: JSON.stringify(body),
      redirect: 'error',
      cache: 'no-store',
      credentials: 'same-origin',
      signal,
    });
  return {
    async send({ action, ...fields }, signal = AbortSignal.timeout(TIMEOUT)): Promise<HelpReply> {
      const headers = {
        ...(action === 'transcribe' && { 'X-Tivora-Help-Action': 'transcribe' }),
        ...(csrf && { 'X-Tivora-Help-CSRF': csrf }),
      };
      const body = { ...fields, action: `help-assistant-${action}`, surface };
      const reply = await post(helpPath(location.pathname), headers, body, signal).catch((cause) => {
        throw new UserError(UNREACHABLE, { cause });
      });
      const said = recordIn(await reply.text().catch(() => ''));
      // Also a refusal may bring what the next attempt needs.
      if (typeof said?.csrf === 'string') csrf = said.csrf;
      if (!reply.ok || said?.ok !== true) throw UserError.of(String(said?.error ?? '') || UNREACHABLE);
      return said;
    },
    async viewer() {
      const root = PREVIEW.exec(location.pathname)?.[0] ?? '/';
      const reply = await post(`${root}auth.php`, {}, { action: 'me' }, AbortSignal.timeout(BRIEFLY));
      const { user } = reply.ok ? ((await reply.json()) as { readonly user?: { readonly username?: string } }) : {};
      return user?.username ?? '';
    },
  };
}
