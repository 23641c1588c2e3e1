// Who the reader is, and what they may do. While the server wants to know that anew, the door is closed: answers to
// pages that come meanwhile wait until it opens.
import { displaySettings } from '../../../../shared/console/display-settings.ts';
import type { ConsolePage } from '../../../../shared/console/pages.ts';
import type { AdminStatus, ConsoleDisplaySettings } from '../../../../shared/console/shell-actions.ts';
import type { ServerActions } from '../../../../shared/server-actions.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { worksHere } from '../blocks/outlasting.ts';
import type { Page } from '../page.ts';
import { accessError } from './access-error.ts';
import type { Call } from './calls.ts';
import type { Door } from './door.ts';
import { NO_RIGHTS, type Rights, rightsFrom } from './rights.ts';

const FORBIDDEN = 403;

export interface SessionParts {
  readonly call: Call;
  readonly door: Door;
  has(page: ConsolePage): boolean;
  /** Called when somebody else has signed in: nothing of the earlier reader may be left. */
  startAnew(): void;
  /** Called when the door opens, for the first time or again. */
  opened(): void;
  /** Called when the server gives other rights than before. */
  changed(): void;
  pace(settings: ConsoleDisplaySettings): void;
}

export interface Session {
  readonly isOpen: boolean;
  readonly rights: Rights;
  /** The reader's name; empty until it is known. */
  readonly username: string;
  readonly appVersion: string;
  /** Asks for the console's own parts, also while the door is closed. */
  readonly ask: Page['ask'];
  /** Asks for pages: their answers wait while the door is closed. */
  readonly askInside: Page['ask'];
  /** Waits until the door is open. */
  whenOpen(): Promise<void>;
  boot(): Promise<void>;
  /** Closes the door, since the server wants the second factor. However many ask, there is one lock. */
  lock(): Promise<void>;
  refreshRights(): Promise<void>;
  /**
   * Looks whether somebody has signed in or unlocked the console elsewhere, or has given the reader other rights. What is
   * typed at the door stays.
   */
  look(): Promise<void>;
}

export function createSession(parts: SessionParts): Session {
  const { call, door, has } = parts;
  let rights = NO_RIGHTS;
  let isOpen = false;
  let username: string | undefined;
  let appVersion = '';
  let booting: Promise<void> | undefined;
  let refreshing: Promise<void> | undefined;
  /** The second factor that the door asks for now. */
  let factor: AdminStatus['twoFactor'] | undefined;
  /** Whether the server has answered that nobody is signed in, while the page still stands. */
  let isSignedOut = false;
  const waitingForDoor: (() => void)[] = [];

  async function ask<Name extends keyof ServerActions>(
    action: Name,
    fields: ServerActions[Name]['in'],
  ): Promise<ServerActions[Name]['out']> {
    if (isOpen && rights.effective[action] === false) {
      throw UserError.of('Diese Funktion ist für deinen aktuellen Zugriff nicht freigegeben.', { status: FORBIDDEN });
    }
    try {
      return await call('request', { ...fields, action });
    } catch (error) {
      const { login } = accessError(error);
      isSignedOut ||= login;
      // The page itself shows the way back, but a dialogue covers it: then the door shows it.
      if (login && isOpen && document.querySelector('dialog:modal')) {
        isOpen = false;
        door.close({ kind: 'failed', error });
      }
      const forbidden = error instanceof UserError && error.status === FORBIDDEN;
      if (forbidden && isOpen && action !== 'admin-status') void refreshRights();
      throw error;
    }
  }

  const whenOpen = async () => {
    if (!isOpen) await new Promise<void>((done) => waitingForDoor.push(done));
  };

  function fail(error: unknown): void {
    isOpen = false;
    rights = NO_RIGHTS;
    factor = undefined;
    door.close({ kind: 'failed', error });
  }

  /** Takes the reader's name and app, and tells whether it is the same reader as before. */
  function hearWho(state: Readonly<Record<string, unknown>>): boolean {
    const name = String(state.username ?? '');
    if (username !== undefined && username !== name) return false;
    username = name;
    worksHere(name);
    appVersion = String(state.version ?? '');
    return true;
  }

  async function learn(): Promise<void> {
    const [isSame, status] = await Promise.all([call('state').then(hearWho), ask('admin-status', {})]);
    if (!isSame) return parts.startAnew();
    parts.pace(displaySettings(status.displaySettings));
    const learned = rightsFrom(status, has);
    factor = status.twoFactor?.required ? status.twoFactor : undefined;
    if (status.twoFactor?.required) {
      rights = { ...NO_RIGHTS, role: learned.role };
      return door.close({ kind: 'factor', setup: status.twoFactor.setupRequired });
    }
    rights = learned;
    isSignedOut = false;
    isOpen = true;
    door.open();
    parts.opened();
    for (const done of waitingForDoor.splice(0)) done();
  }

  function boot(): Promise<void> {
    isOpen = false;
    booting ??= learn()
      .catch(fail)
      .finally(() => (booting = undefined));
    return booting;
  }

  async function lock(): Promise<void> {
    if (!isOpen) return booting;
    isOpen = false;
    door.close({ kind: 'checking' });
    return boot();
  }

  async function relearn(): Promise<void> {
    const status = await ask('admin-status', {});
    if (!isOpen) return;
    if (status.twoFactor?.required) return lock();
    const before = rights;
    rights = rightsFrom(status, has);
    if (before.revision !== rights.revision) parts.changed();
  }

  function renewRights(failed: () => Promise<void> | undefined): Promise<void> {
    if (!isOpen) return Promise.resolve();
    refreshing ??= relearn()
      .catch(failed)
      .then(() => (refreshing = undefined));
    return refreshing;
  }
  // The reader may have signed in anew: only all questions together tell. A closed door has its own way back by then.
  const refreshRights = () => renewRights(() => (isOpen ? lock() : undefined));

  return {
    get isOpen() {
      return isOpen;
    },
    get rights() {
      return rights;
    },
    get username() {
      return username ?? '';
    },
    get appVersion() {
      return appVersion;
    },
    ask,
    async askInside(action, fields) {
      const answer = await ask(action, fields);
      await whenOpen();
      return answer;
    },
    whenOpen,
    boot,
    lock,
    refreshRights,
    async look() {
      if (isOpen && isSignedOut) {
        const isBack = await call('state').catch(() => undefined);
        if (isBack) await lock();
        return;
      }
      // New rights refuse nothing by which the page would notice them. Without an answer, the last ones hold.
      if (isOpen) return renewRights(() => undefined);
      const factorBefore = factor;
      if (booting !== undefined) return;
      if (!factorBefore) return boot();
      const now = await ask('admin-status', {}).catch((error) => {
        // Anyone who was signed out meanwhile needs another way in. All other failures pass by themselves.
        if (!accessError(error).login) return { twoFactor: factorBefore };
        return undefined;
      });
      const isSame = now?.twoFactor.required && now.twoFactor.setupRequired === factorBefore.setupRequired;
      if (!isSame && factor === factorBefore) await boot();
    },
  };
}
