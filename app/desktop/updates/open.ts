// New versions of the app, and the repair of what they need.
import { join } from 'node:path';
import { readRegularFile } from '../../../platform/files/read-regular.ts';
import type { AppState } from '../../shared/app-state.ts';
import type { App } from '../startup/app.ts';
import { afterAnswer } from '../windows/after-answer.ts';
import { cleanUpArchives, cleanUpAttempts, cleanUpInstallers } from './clean-up-updates.ts';
import { downloadUpdate } from './download.ts';
import { updatesItself } from './handoff.ts';
import { takeBackWaiting } from './handoff-attempt.ts';
import { isSameUpdate } from './install-latest.ts';
import { download } from './installer-archive.ts';
import { createProvideArchive, type ProvideArchive } from './provide-archive.ts';
import { checkUpdate, type UpdateItem } from './release-feed.ts';
import { createRepairRequests } from './repair-requests.ts';
import { createUpdateNotices, type UpdateNotices } from './update-notices.ts';
import { createUpdates, type UpdatesArea } from './updates-area.ts';

/** How long the app may take to end while an installer waits, in milliseconds. */
const LAST_MOMENT = 1500;

export interface Updates {
  readonly requests: UpdatesArea['requests'] &
    UpdateNotices['requests'] &
    ProvideArchive['requests'] &
    ReturnType<typeof createRepairRequests>;
  state(): Pick<AppState, 'update'>;
  openView(): void;
  /** The display version of an update that is known. */
  newVersion(): string | undefined;
  /** The network is there: a good moment to look for updates. */
  onConnected(): void;
  /** To be called at the end of the app's start. */
  start(): void;
}

export function openUpdates(app: App): Updates {
  const { bundles, dataDir, isQuitting, log, options, program, shutdown, system, t } = app;
  const folder = join(dataDir, 'updates');
  // This comes before anything else: an installer may be about to begin.
  takeBackWaiting(folder);
  const abortAtEnd = new AbortController();
  const clock = { ...app.clock, now: () => Date.now() };

  function openView(): void {
    // Somebody may ask for this in the tray or in another window, while the main one is hidden.
    app.front.main();
    if (app.readiness.ready) app.appWindows.send('open-updates', undefined);
    else app.links.activate('tivora://notify/?type=updates');
  }

  async function latest(installedBuild?: number) {
    const key = readRegularFile(join(program.pages, 'update-public-key.pem'), 10_000);
    return checkUpdate(app.fetch, key, installedBuild);
  }

  let latestBuild = -1;
  async function check() {
    const newest = await latest();
    const { build = 0 } = newest ?? {};
    // Older installers go before anything is loaded: anyone who puts off version after version needs only the newest.
    if (build > latestBuild) {
      await cleanUpInstallers(folder, newest);
      latestBuild = build;
    }
    return newest;
  }
  /** Without an answer of the feed, the release still counts as the newest. */
  const isNewest = (item: UpdateItem) =>
    latest().then(
      (newest) => isSameUpdate(newest, item),
      () => true,
    );

  const notices = createUpdateNotices({
    config: app.config,
    notices: () => app.notices,
    openSettings: () => system.openExternal('ms-settings:notifications'),
    clock,
    log,
    t,
    save: () => app.save.quietly(),
  });
  const mayRestart = async (unasked = false) =>
    !(unasked && (app.layers.isUploading() || (await app.website.isWritten()))) && (await app.console.mayGo());
  const updates = createUpdates({
    config: app.config,
    preview: app.preview !== undefined,
    installed: program.installed,
    updatesItself: updatesItself(program, system.platform),
    updateFailed: options.updateFailed,
    check,
    onStaged() {
      if (!isQuitting()) archive.afterStaging();
    },
    download: (item, onStatus) =>
      downloadUpdate(item, folder, {
        transfer: app.transfer,
        signal: abortAtEnd.signal,
        isNewest: () => isNewest(item),
        ...(onStatus && { onStatus }),
      }),
    notify: notices.notify,
    mayRestart,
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
  const { newVersion, onConnected, state, ways } = updates;
  const archive = createProvideArchive({
    config: app.config,
    newBuild: () => ways.run.known?.build,
    download: () =>
      download({
        directory: system.folders().downloads,
        latest: () => latest(-1),
        transfer: app.transfer,
        signal: abortAtEnd.signal,
      }),
    t,
    save: () => app.save(),
    push: () => app.push(),
  });
  const repair = createRepairRequests({
    ...ways,
    root: dataDir,
    worker: program.worker,
    config: app.config,
    t,
    isQuitting,
    push: () => app.push(),
    async open() {
      await app.browsers.start();
      app.front.main();
      if (app.readiness.ready) app.appWindows.send('open-repair', undefined);
    },
    async ask(question) {
      const { main, shell } = app.appWindows;
      return main && shell ? shell.ask(main, question) : question.buttons.length - 1;
    },
    mayRestart,
    restoreInterface: bundles.restoreInterface,
    async saveAll() {
      const goOn = await app.saveDrafts.beforeRestart();
      app.save.quietly();
      return goOn;
    },
    restart: () => afterAnswer(app.restart),
  });
  return {
    requests: { ...repair, ...archive.requests, ...updates.requests, ...notices.requests },
    state,
    newVersion,
    onConnected,
    openView,
    start() {
      const stop = updates.start();
      shutdown.add('updates', () => {
        stop();
        notices.dispose();
        abortAtEnd.abort();
      });
      bundles.cleanUp();
      void cleanUpAttempts(folder);
      void cleanUpArchives(system.folders().downloads);
    },
  };
}
