// Whether the reader may take away what others have published. The server is asked again and again: until it has said
// so, and from the first failure on, nobody may.

import type { OpenDialog } from '../../../page/kit/dialog.ts';
import { live } from '../../../page/live.ts';
import type { AppState } from '../../../shared/app-state.ts';
import type { Role } from '../../../shared/console/roles.ts';
import { type ModerationKind, mayRemove } from '../../../shared/moderation/moderation-actions.ts';
import { askServer } from '../ground/ask-server.ts';
import { appState, onState, readerOf } from '../ground/state.ts';

export interface Rights {
  readonly allowed: boolean;
  readonly role: Role;
  /** May open the Control Room. */
  readonly administration: boolean;
}

/** A preference: "false" hides the buttons at what others have published. */
export const INLINE_BUTTONS = 'admin-inline-controls';
const POLL_INTERVAL = 15_000;
const NONE: Rights = { allowed: false, role: 'user', administration: false };

let rights = NONE;
let owner: string | undefined;
let shownRights = '';
const listeners = new Set<() => void>();
const dialogs = new Set<OpenDialog>();

export const moderationRights = (): Rights => rights;
export const speaksAsModerator = (): boolean => rights.role !== 'user';
export const hasInlineButtons = (): boolean => appState()?.rendererPrefs[INLINE_BUTTONS] !== 'false';
/** Whether a thing of this kind has a button with which the reader can take it away. */
export const mayModerate = (kind: ModerationKind, type?: string): boolean =>
  rights.allowed && hasInlineButtons() && mayRemove(rights.role, kind, type);

/** Runs the listener whenever such buttons come or go. */
export function onRights(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function closeWithRights(dialog: OpenDialog): void {
  dialogs.add(dialog);
  dialog.signal.addEventListener('abort', () => dialogs.delete(dialog), { once: true });
}

function show(): void {
  const next = `${rights.allowed} ${rights.role} ${hasInlineButtons()}`;
  if (next !== shownRights) for (const listener of listeners) listener();
  shownRights = next;
  window.dispatchEvent(new CustomEvent('tivora-admin-status', { detail: { ...rights } }));
}

function take({ allowed, role, administration }: Partial<Rights>): void {
  rights = { allowed: allowed === true, role: role ?? 'user', administration: administration === true };
  if (!rights.allowed) for (const { close } of dialogs) close();
  show();
}

const status = live<Rights>({
  load: () => askServer('moderation-status', {}),
  owner: () => owner,
  draw: take,
  failed: () => take(NONE),
});
function check(): void {
  if (appState()?.account && !document.hidden && !status.busy) void status.refresh();
}

export function followRights(): void {
  const follow = (state: AppState) => {
    if (readerOf(state) === owner) return show();
    owner = readerOf(state);
    take(NONE);
    check();
  };
  const now = appState();
  if (now) follow(now);
  onState(follow);
  setInterval(check, POLL_INTERVAL);
  window.addEventListener('focus', check);
}
