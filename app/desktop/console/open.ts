import type { WindowKey } from '../../shared/app-state.ts';
import { isRecord } from '../../shared/is-record.ts';
import type { App } from '../startup/app.ts';
import { answer, type HandlersOf } from '../windows/handlers.ts';
import { type AdminWindow, createAdminWindow } from './admin-window.ts';
import { createConsoleLinks } from './links.ts';

export interface Console extends AdminWindow {
  readonly requests: HandlersOf<'control-room'>;
}

const WORDS = 'words';

/** The Control Room makes its requests in the main window's name. */
const AS: WindowKey = 'main';

export function openConsole(app: App): Console {
  const rejectBrowserGone = () => Promise.reject(new Error('The browser is gone'));
  function openProfile(id: string): void {
    app.appWindows.send('layer-target', { type: 'profile', id });
    app.front.main();
  }
  /** An owner of its own keeps these words apart from the drafts that the main window lists. */
  const owner = () => `${app.profiles.key()} control-room`;
  const window = createAdminWindow({
    words: {
      read: () => app.drafts.list(owner()).flatMap(({ value }) => (Array.isArray(value) ? value : [])),
      write(words) {
        try {
          app.drafts.write(owner(), { key: WORDS, value: words.length > 0 ? words : null });
        } catch (error) {
          // Words that can't be kept must not keep anybody from signing out.
          console.error(error);
        }
      },
    },
    create: (wanted) => app.appWindows.shell?.open(wanted) ?? rejectBrowserGone(),
    openSite: (wanted) => app.appWindows.shell?.openSite(wanted) ?? rejectBrowserGone(),
    clock: app.clock,
    openLink: createConsoleLinks({ openProfile, openExternal: app.openExternal }),
    openProjectChat: app.openAddress,
    request: async (action) => app.call('layer-request', action, AS) as never,
    askAccess: () => answer(async () => ({ ok: true, ...(await app.layers.ask({ action: 'admin-control-access' })) })),
    state: () => app.state(AS),
    preference: (shown) =>
      app.call('set-preference', { profile: app.profiles.key(), key: 'admin-inline-controls', value: `${shown}` }, AS),
    openProfile,
    signOut: () => app.call('sign-out', undefined, AS),
  });
  return {
    ...window,
    requests: { 'control-room': { check: (value) => (isRecord(value) ? value : undefined), run: window.open } },
  };
}
