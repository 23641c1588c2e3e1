import type { WindowKey } from '../../shared/app-state.ts';
import type { App } from '../startup/app.ts';
import { type HandlersOf, nothing } from '../windows/handlers.ts';
import { type AdminWindow, createAdminWindow } from './admin-window.ts';

export interface Console extends AdminWindow {
  readonly requests: HandlersOf<'control-room'>;
}

/** It asks as the main window does. */
const AS: WindowKey = 'main';

export function openConsole(app: App): Console {
  const window = createAdminWindow({
    create: (wanted) => app.desk.shell?.open(wanted) ?? Promise.reject(new Error('The browser is gone')),
    request: async (action) => app.call('layer-request', action, AS) as never,
    state: () => app.state(AS),
    preference: (shown) =>
      app.call('set-preference', { profile: app.profiles.key(), key: 'admin-inline-controls', value: `${shown}` }, AS),
    openProfile(id) {
      app.desk.send('layer-target', { type: 'profile', id });
      app.front.main();
    },
    signOut: () => app.call('sign-out', undefined, AS),
  });
  return { ...window, requests: { 'control-room': { check: nothing, run: window.open } } };
}
