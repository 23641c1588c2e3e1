// What the Control Room's page may ask of the app. It has no other way out: no network, and none of the requests that
// the app's other windows make.

import type { Trait } from '../../shared/action-traits.ts';
import type { AppState } from '../../shared/app-state.ts';
import { adminActions } from '../../shared/console/admin-actions.ts';
import { CONSOLE_ACTIONS } from '../../shared/console/console-actions.ts';
import { isProjectChat, type ProtectedPage, protectedPage } from '../../shared/console/served.ts';
import { fieldsOf, isRecord } from '../../shared/is-record.ts';
import type { Reply } from '../../shared/requests.ts';
import { isServerId } from '../../shared/server-ids.ts';
import type { ServerAction } from '../layers/ask-server.ts';

export interface AdministrationParts {
  /** Asks the server for whoever is signed in. */
  request(action: ServerAction): Promise<Reply<Readonly<Record<string, unknown>>>>;
  state(): Pick<AppState, 'account' | 'displayVersion' | 'rendererPrefs'>;
  /** Sets whether buttons for tidying stand at what others have published. */
  preference(shown: boolean): unknown;
  openProfile(id: string): void;
  signOut(): unknown;
  /** Opens the page in the protected window. */
  openProtected(page: ProtectedPage): Promise<Reply>;
  /** Opens the address in the program that it belongs to. */
  openProjectChat(address: string): unknown;
}

const NO_CHAT = 'Projektchat nicht verfügbar.';
const PREFERENCE = 'admin-inline-controls';

const ROWS: Readonly<Record<string, Trait>> = CONSOLE_ACTIONS;
/** How long a request may be, in characters of JSON, where its action's row doesn't say otherwise. */
const LONGEST = 16_384;
const isAdminAction = (value: unknown): value is ServerAction =>
  isRecord(value) &&
  typeof value.action === 'string' &&
  adminActions.has(value.action) &&
  JSON.stringify(value).length <= (ROWS[value.action]?.length ?? LONGEST);

export function createAdministration(parts: AdministrationParts): (call: unknown) => unknown {
  async function openProjectChat(): Promise<Reply> {
    const reply: Readonly<Record<string, unknown>> = await parts.request({ action: 'admin-project-chat' });
    const { ok, url, error } = reply;
    if (!ok || !isProjectChat(url)) return { ok: false, error: String(error || NO_CHAT) };
    try {
      await parts.openProjectChat(url);
      return { ok: true };
    } catch {
      // This computer has no program for the chat.
      return { ok: false, error: NO_CHAT };
    }
  }
  return (call) => {
    const { name, value } = fieldsOf(call);
    if (name === 'request' && isAdminAction(value)) return parts.request(value);
    if (name === 'state') {
      const { account, displayVersion, rendererPrefs } = parts.state();
      const inline = rendererPrefs[PREFERENCE] !== 'false';
      return { ok: true, username: account?.username ?? '', version: displayVersion, inline };
    }
    if (name === 'inline') return typeof value === 'boolean' ? parts.preference(value) : { ok: false };
    if (name === 'protected') return parts.openProtected(protectedPage(isRecord(value) && value.page));
    if (name === 'project-chat') return openProjectChat();
    if (name === 'sign-out') return parts.signOut();
    if (name === 'profile' && isServerId(value)) {
      parts.openProfile(value);
      return { ok: true };
    }
    throw new Error('Unknown administration action');
  };
}
