// New versions of the app. Finding and installing them is still to come; the view of them opens already.
import type { AppState } from '../../shared/app-state.ts';
import type { App } from '../startup/app.ts';
import { laterHandlers } from '../windows/handlers.ts';

const requests = laterHandlers([
  'find-update',
  'defer-restart',
  'install-update',
  'retry-update',
  'restore-interface',
  'download-archive',
  'archive-automatic',
  'open-repair',
  'inspect-app',
  'prepare-repair',
]);

export interface Updates {
  readonly requests: typeof requests;
  state(): Pick<AppState, 'update'>;
  openView(): void;
  /** The display version of an update that is known. */
  newVersion(): string | undefined;
  /** The network is there: a good moment to look for updates. */
  onConnected(): void;
}

export function openUpdates(app: App): Updates {
  return {
    requests,
    state: () => ({
      update: { status: 'idle', message: app.t('Updates behalten Einstellungen und Browser-Kopplungen.') },
    }),
    openView() {
      // Asked for in the tray or in another window, while this one may be hidden.
      app.front.main();
      if (app.readiness.ready) app.desk.send('open-updates', undefined);
      else app.links.activate('tivora://notify/?type=updates');
    },
    newVersion: () => undefined,
    onConnected() {},
  };
}
