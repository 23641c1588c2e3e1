// Passkeys work on the product's own web host alone: for them the app opens its account page in a private window, which
// shows the passkey's button and nothing else. The page may load what it needs for that, and nothing from anywhere else.

import type { Shell, ShellWindow } from '../../../platform/shell/shell.ts';
import type { PageRequest } from '../../../platform/shell/web-page.ts';
import { type Timers, timers } from '../../../platform/time/timers.ts';
import { isRequestId } from '../../shared/account/account-limits.ts';
import { PRODUCT_HOST } from '../../shared/build-settings.ts';
import { UserError } from '../../shared/user-error.ts';
import type { AttemptWindow } from './browser-account.ts';

const ORIGIN = `https://${PRODUCT_HOST}`;
const TIMEOUT = 20_000;

const names = (text: string, ending: string) => text.split(' ').map((name) => `/${name}.${ending}`);
const STYLES = names(
  'status konto membership invitations account-controls account-methods site-design brand-tokens design-d2 account-page',
  'css',
);
const SCRIPTS = names(
  'dialog-behavior country-controls password-controls account-passkeys account-qr-vendor account-qr-render account-methods account-auth invitations invoice-document membership konto',
  'js',
);
const ICON = '/icon.png';

const POLICY = `connect-src ${ORIGIN}/auth.php; worker-src 'none'; frame-src 'none'; object-src 'none'`;

export function allowedPasskeyRequest({ url, method, kind }: PageRequest, address: string): boolean {
  const asked = URL.parse(url);
  if (asked?.origin !== ORIGIN || asked.username || asked.password) return false;
  const { pathname, search } = asked;
  if (kind === 'XHR' || kind === 'Fetch') return method === 'POST' && pathname === '/auth.php' && search === '';
  if (method !== 'GET') return false;
  if (kind === 'Document') return url === address;
  if (kind === 'Stylesheet') return STYLES.includes(pathname);
  if (kind === 'Script') return SCRIPTS.includes(pathname);
  // The browser's own request for the window's icon has no kind.
  return (kind === 'Image' || kind === 'Other') && pathname === ICON;
}

function isPasskeyAddress(address: string): boolean {
  const url = URL.parse(address);
  const query = url?.searchParams;
  return (
    url?.origin === ORIGIN &&
    url.pathname === '/konto.html' &&
    !url.username &&
    !url.password &&
    !url.hash &&
    query?.size === 2 &&
    query.get('mode') === 'passkey' &&
    isRequestId(query.get('desktop'))
  );
}

/** The passkey's button, how the sign-in went, and the icons of both. */
const SHOWN = '#account-heading, #account-method-passkey, #account-form .status, #account-connect, .sprite';
const STYLE = `
  body :not(:is(${SHOWN}), :is(${SHOWN}) *, :has(${SHOWN})) { display: none !important; }
  main { max-width: 480px !important; margin: auto !important; background: none !important; box-shadow: none !important; }`;

const passkeyError = (cause?: unknown) =>
  new UserError(
    'Die Passkey-Anmeldung konnte in der App nicht geöffnet werden. Versuche es erneut oder verwende „Mit Passkey im Browser anmelden“.',
    { cause },
  );

export interface PasskeyWindowParts {
  readonly shell: Pick<Shell, 'openPrivate'>;
  readonly parent: ShellWindow;
  readonly language: string;
  readonly dark: boolean;
}

/** Settles once the window shows. */
export async function openPasskeyWindow(
  { shell, parent, language, dark }: PasskeyWindowParts,
  address: string,
  attempt: AttemptWindow,
  clock: Timers = timers,
): Promise<void> {
  if (!isPasskeyAddress(address)) throw passkeyError();
  const allows = (request: PageRequest) => allowedPasskeyRequest(request, address);
  const window = await shell
    .openPrivate(parent, { width: 540, height: 440, language, dark, allows, policy: POLICY })
    .catch((error) => {
      throw passkeyError(error);
    });
  const { promise: broken, reject: giveUp } = Promise.withResolvers<never>();
  // Once the window shows, nobody waits for this promise any more.
  broken.catch(() => {});
  const fail = (cause?: unknown) => {
    giveUp(passkeyError(cause));
    attempt.onFailure(passkeyError().message);
  };
  const takeInput = (takes: boolean) => void parent.takeInput(takes).catch(() => {});
  window.on('crashed', fail);
  window.on('closed', () => {
    takeInput(true);
    giveUp(passkeyError());
    attempt.onClose();
  });
  takeInput(false);
  attempt.setDismiss(() => void window.close());
  const stop = clock.after(TIMEOUT, fail);

  async function prepare(): Promise<void> {
    const reached = await window.load(address);
    await window.addStyle(STYLE);
    const available = await window.read('globalThis.TivoraPasskeys?.available() === true');
    if (reached !== address || available !== true) throw passkeyError();
    await window.show();
  }
  try {
    await Promise.race([prepare(), broken]);
  } catch (error) {
    fail(error);
    await window.close();
    throw passkeyError(error);
  } finally {
    stop();
  }
}
