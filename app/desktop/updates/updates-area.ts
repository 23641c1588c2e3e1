// New versions of the app: found, loaded, announced and installed, all from one record of what is known.
import type { Clock } from '../../../platform/time/clock.ts';
import type { Timers } from '../../../platform/time/timers.ts';
import type { AppState } from '../../shared/app-state.ts';
import { releaseInfo, versionLabel } from '../../shared/updates/release-info.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import type { Translator } from '../startup/native-ui-language.ts';
import { type HandlersOf, nothing } from '../windows/handlers.ts';
import { createAutomaticUpdate } from './automatic-update.ts';
import { scheduleUpdateChecks } from './check-schedule.ts';
import type { DownloadStatus } from './download.ts';
import { PREPARATION_FAILED, PREPARE_RESTART } from './failure-names.ts';
import { createFindUpdate } from './find-update.ts';
import { createInstallation, type InstallParts } from './install-update.ts';
import type { LogEvent } from './lifecycle-log.ts';
import type { UpdateItem } from './release-feed.ts';
import type { RepairParts } from './repair-requests.ts';
import { createStaging } from './stage-update.ts';
import { newRun } from './update-run.ts';

const SECOND = 1000;
/** In milliseconds. If two ticks are further apart, the machine has slept, or somebody has set the clock. */
const ASLEEP = 10_000;

export interface UpdatesParts
  extends Pick<
    InstallParts,
    'check' | 'mayRestart' | 'prepareWindows' | 'launchInstaller' | 'restartExecutable' | 'close'
  > {
  readonly config: Pick<AppSettings, 'updateFailure'>;
  readonly preview: boolean;
  /** Only an installation looks for updates by itself. */
  readonly installed: boolean;
  /** The installation can also replace itself, so there is something to load and to install. */
  readonly updatesItself: boolean;
  /** The worker of the last update gave up, and opened this app again. */
  readonly updateFailed: boolean;
  /** Loads the installer, or proves the one that is there. Gives its path. */
  download(item: UpdateItem, onStatus?: (status: DownloadStatus) => void): Promise<string>;
  /** An update was loaded, or couldn't be. */
  onStaged?(): void;
  /** Lets the system tell of the update. */
  notify(item: UpdateItem): void;
  onResume(listener: () => void): () => void;
  readonly clock: Timers & Pick<Clock, 'now'>;
  readonly log: LogEvent;
  readonly t: Translator;
  isQuitting(): boolean;
  save(): void;
  push(): void;
}

export interface UpdatesArea {
  readonly requests: HandlersOf<'find-update' | 'defer-restart' | 'install-update'>;
  state(): Pick<AppState, 'update'>;
  newVersion(): string | undefined;
  /** From now on the app looks for updates by itself. Gives the way to end that. */
  start(): () => void;
  onConnected(): void;
  /** What the repair needs: it works on the same record. */
  readonly ways: Pick<RepairParts, 'run' | 'automatic' | 'staging' | 'findUpdate' | 'install'>;
}

export function createUpdates(parts: UpdatesParts): UpdatesArea {
  const { clock, config, log, t, push } = parts;
  const run = newRun();
  const { busy } = run;

  function keepFailure(failure: AppSettings['updateFailure']): void {
    if (failure) config.updateFailure = failure;
    else delete config.updateFailure;
    parts.save();
  }
  // The version that would not install is there now, or a newer one.
  if (Number(config.updateFailure?.build) <= releaseInfo.build) delete config.updateFailure;

  const automatic = createAutomaticUpdate({
    now: clock.now,
    // An app that a worker has opened again tells in its own words why.
    initialFailure: parts.updateFailed ? undefined : config.updateFailure,
    t,
    changed(value) {
      run.state = value;
      // What the app's own end cut off is no failure: the next start goes on with it.
      if (value.phase === 'handoff-failed' && run.known && !parts.isQuitting()) {
        const { code = PREPARATION_FAILED, failedPhase = PREPARE_RESTART } = value;
        try {
          keepFailure({ build: run.known.build, code, failedPhase });
        } catch {
          log('update-failure-storage-failed');
        }
      }
      push();
    },
    install: () => installLatestPreparedUpdate(true),
  });
  const staging = createStaging(run, { ...parts, automatic });
  const findUpdate = createFindUpdate(run, { ...parts, automatic, staging });
  const installLatestPreparedUpdate = createInstallation(run, {
    ...parts,
    automatic,
    staging,
    prove: (item) => parts.download(item),
    expect: (build) =>
      keepFailure(build ? { build, code: 'UPDATE_INSTALLATION_FAILED', failedPhase: 'start-installer' } : undefined),
  });

  let last = clock.now();
  function tick(): void {
    const now = clock.now();
    if (Math.abs(now - last) > ASLEEP) automatic.announceAnew();
    last = now;
    void automatic.tick();
  }

  function install() {
    if (Object.values(busy).includes(true) || !run.known || !parts.updatesItself) {
      return { ok: false, error: 'Bitte die laufende Prüfung oder den Download abwarten.' } as const;
    }
    return installLatestPreparedUpdate();
  }

  const newVersion = () => run.known && versionLabel(run.known.version, run.known.build);
  let checkSoon = () => {};
  return {
    newVersion,
    ways: { run, automatic, staging, findUpdate, install },
    onConnected: () => checkSoon(),
    state() {
      const { known, staged, state } = run;
      const availableVersion = newVersion();
      const message =
        state.status === 'idle' ? t('Updates behalten Einstellungen und Browser-Kopplungen.') : state.message;
      return {
        update: {
          ...state,
          message,
          ...(availableVersion !== undefined && { availableVersion }),
          canInstall: known !== undefined && parts.updatesItself && !busy.installing && !busy.selecting,
          downloaded: known !== undefined && staged?.build === known.build,
        },
      };
    },
    start() {
      if (!parts.installed || parts.preview) return () => {};
      const stop = scheduleUpdateChecks(() => findUpdate(false), parts.onResume, clock);
      ({ checkSoon } = stop);
      const stopTicking = clock.every(SECOND, tick);
      return () => {
        stop();
        stopTicking();
      };
    },
    requests: {
      'find-update': { check: nothing, run: () => findUpdate(true) },
      'defer-restart': {
        check: (by) => (by === 'recording' ? by : undefined),
        run(by) {
          if (by) automatic.postpone(run.known?.build);
          else automatic.defer(run.known?.build);
          return { ok: true };
        },
      },
      'install-update': { check: nothing, run: install },
    },
  };
}
