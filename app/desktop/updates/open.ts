// New versions of the app, and the repair, which is still to come.
import { join } from 'node:path';
import { readRegularFile } from '../../../platform/files/read-regular.ts';
import type { AppState } from '../../shared/app-state.ts';
import { releaseInfo } from '../../shared/updates/release-info.ts';
import type { App } from '../startup/app.ts';
import { laterHandlers } from '../windows/handlers.ts';
import { downloadUpdate } from './download.ts';
import { updatesItself } from './handoff.ts';
import { takeBackWaiting } from './handoff-attempt.ts';
import { checkUpdate } from './release-feed.ts';
import { tidyUpdates } from './tidy-updates.ts';
import { createUpdateNotices, type UpdateNotices } from './update-notices.ts';
import { createUpdates, type UpdatesArea } from './updates-area.ts';

/** Whatever still hangs when an installer waits. */
const LAST_MOMENT = 1500;

const repair = laterHandlers([
  'retry-update',
  'restore-interface',
  'download-archive',
  'archive-automatic',
  'open-repair',
  'inspect-app',
  'prepare-repair',
]);

export interface Updates {
  readonly requests: typeof repair & UpdatesArea['requests'] & UpdateNotices['requests'];
  state(): Pick<AppState, 'update'>;
  openView(): void;
  /** The display version of an update that is known. */
  newVersion(): string | undefined;
  /** The network is there: a good moment to look for updates. */
  onConnected(): void;
  /** At the end of the app's start. */
  start(): void;
}

export function openUpdates(app: App): Updates {
  const { bundles, dataDir, isQuitting, log, options, program, shutdown, system, t } = app;
  const folder = join(dataDir, 'updates');
  const ended = new AbortController();
  const clock = { ...app.clock, now: () => Date.now() };

  function openView(): void {
    // Asked for in the tray or in another window, while this one may be hidden.
    app.front.main();
    if (app.readiness.ready) app.desk.send('open-updates', undefined);
    else app.links.activate('tivora://notify/?type=updates');
  }

  const notices = createUpdateNotices({
    config: app.config,
    notices: () => app.notices,
    openSettings: () => system.openExternal('ms-settings:notifications'),
    clock,
    log,
    save: () => app.save.quietly(),
  });
  const updates = createUpdates({
    config: app.config,
    preview: app.preview !== undefined,
    installed: program.installed,
    updatesItself: updatesItself(program, system.platform),
    updateFailed: options.updateFailed,
    async check() {
      const key = readRegularFile(join(program.pages, 'update-public-key.pem'), 10_000);
      return checkUpdate(app.fetch, key);
    },
    download: (item, onStatus) =>
      downloadUpdate(item, folder, { transfer: app.transfer, signal: ended.signal, ...(onStatus && { onStatus }) }),
    notify: notices.notify,
    prepareWindows: () => app.saveDrafts.beforeRestart(),
    launchInstaller: app.launchInstaller,
    restartExecutable: program.starter,
    close: () => app.quitWithin(LAST_MOMENT),
    onResume: system.onResume,
    clock,
    log,
    t,
    isQuitting,
    save: () => app.save(),
    push: () => app.push(),
  });
  const { newVersion, onConnected, state } = updates;
  return {
    requests: { ...repair, ...updates.requests, ...notices.requests },
    state,
    newVersion,
    onConnected,
    openView,
    start() {
      takeBackWaiting(folder);
      const stop = updates.start();
      shutdown.add('updates', () => {
        stop();
        notices.dispose();
        ended.abort();
      });
      bundles.tidy();
      void tidyUpdates(folder, releaseInfo.version);
    },
  };
}
