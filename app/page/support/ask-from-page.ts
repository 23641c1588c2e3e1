// How pages on the web ask the help: straight, with the browser's own cookies.
import { isRecord } from '../../shared/is-record.ts';
import { openAskByFetch } from '../ask-by-fetch.ts';
import type { HelpHost } from './help-host.ts';

/** An answer takes its time. */
const TIMEOUT = 35_000;
const BRIEFLY = 5000;
const PREVIEW = /^\/(?:review\.php\/c|app\/preview)\/[a-z0-9.-]+\//;

/** The endpoint that belongs to a page at this path: beside it in a preview, else at the root. */
function helpPath(path: string): string {
  const app = /\/app\/r\/\d+\.\d+\.\d+\/desktop\/ui\/[^/]+$/;
  if (app.test(path)) return path.replace(app, '/auth.php');
  if (path.includes('/desktop/ui/')) return path;
  return /\/(?:review\.php\/c|app\/preview)\//.test(path)
    ? `${path.slice(0, path.lastIndexOf('/') + 1)}auth.php`
    : '/auth.php';
}

export function askFromPage(surface: HelpHost['surface']): Pick<HelpHost, 'send' | 'viewer'> {
  const askHelp = openAskByFetch({
    header: 'X-Tivora-Help-CSRF',
    otherwise: 'Die Hilfe ist gerade nicht erreichbar. Bitte versuche es erneut.',
  });
  return {
    send: ({ action, ...fields }, signal = AbortSignal.timeout(TIMEOUT)) =>
      askHelp(
        helpPath(location.pathname),
        { ...fields, action: `help-assistant-${action}`, surface },
        { headers: action === 'transcribe' ? { 'X-Tivora-Help-Action': action } : {}, signal },
      ),
    async viewer() {
      const root = PREVIEW.exec(location.pathname)?.[0] ?? '/';
      const { user } = await openAskByFetch()(
        `${root}auth.php`,
        { action: 'me' },
        { signal: AbortSignal.timeout(BRIEFLY) },
      );
      return isRecord(user) && typeof user.username === 'string' ? user.username : '';
    },
  };
}
