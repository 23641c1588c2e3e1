// Where the console runs. No other file of the console knows.
//   in the app          its window brings `TivoraAdmin`
//   on the web          the page asks the server by itself
//   opened by a page    that page has a `TivoraAdminHost`
import type { AdminCall } from '../../../shared/console/admin-calls.ts';
import { CONSOLE_HOSTS } from '../../../shared/console/served.ts';
import { UserError } from '../../../shared/user-error.ts';
import { createServedHost, followSignOuts, isServed } from './served-host.ts';

export type Reply = Readonly<Record<string, unknown>>;

export interface Host {
  call(name: AdminCall, value?: unknown): Promise<Reply>;
  signOut(): Promise<Reply>;
  /** Whether nothing may be changed, since what is shown was kept earlier. */
  readonly offline: boolean;
  /** Whether this is the app's own window: from there, the server's pages are out of reach. */
  readonly inApp: boolean;
  /** Whether this is an isolated copy of the console: links to the real one leave it. */
  readonly preview: boolean;
}

interface Bridge {
  call(name: string, value?: unknown, from?: Window): Promise<Reply>;
  readonly offline?: boolean;
  readonly preview?: boolean;
}

interface Hosts {
  readonly TivoraAdmin?: Bridge;
  readonly TivoraAdminHost?: Bridge;
  readonly TivoraControlDesktop?: { logout?(): Promise<Reply> };
}

const bridges = globalThis as Hosts;
const served = isServed() ? createServedHost() : undefined;
if (served) {
  // The app's window with this page has the same title.
  document.title = 'App Tivora · Control Room';
  followSignOuts();
}

function opener(): Bridge | undefined {
  try {
    return (window.opener as Hosts | null)?.TivoraAdminHost;
  } catch {
    // The opener is a page of another origin.
    return undefined;
  }
}

async function ask(name: string, value?: unknown): Promise<Reply> {
  if (bridges.TivoraAdmin) return bridges.TivoraAdmin.call(name, value);
  if (served) return served.call(name, value);
  const bridge = opener();
  if (bridge) return bridge.call(name, value, window);
  throw UserError.of(
    'Öffne die Administration bitte über dein Tivora-Profil. Die zugehörige App muss geöffnet bleiben.',
  );
}

/** Whether the page stands on the web: in the app's own window, files and other pages of the web don't open. */
export const isOnWeb = (): boolean => CONSOLE_HOSTS.includes(location.hostname);

export const host: Host = {
  call: ask,
  async signOut() {
    return bridges.TivoraControlDesktop?.logout?.() ?? ask('sign-out');
  },
  get offline() {
    return bridges.TivoraAdmin?.offline === true;
  },
  get inApp() {
    return bridges.TivoraAdmin !== undefined;
  },
  get preview() {
    return bridges.TivoraAdmin?.preview === true;
  },
};
