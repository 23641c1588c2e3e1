// Loads the newest release in the background, and tells how far it is.
import type { Clock } from '../../../platform/time/clock.ts';
import type { Timers } from '../../../platform/time/timers.ts';
import type { UpdateState } from '../../shared/app-state.ts';
import type { Translator } from '../startup/native-ui-language.ts';
import type { AutomaticUpdate } from './automatic-update.ts';
import type { DownloadStatus } from './download.ts';
import { LastingError } from './download-file.ts';
import type { UpdateItem } from './release-feed.ts';
import type { UpdateRun } from './update-run.ts';

/** The pause between two pushes that only tell of more bytes, in milliseconds. */
const PUSH_PAUSE = 250;
/** Backoff after an installer that isn't what the feed promised. Each further one doubles it, up to a day. */
const BACKOFF = 600_000;
const LONGEST_BACKOFF = 86_400_000;

export interface StagePartsOfRun {
  readonly automatic: Pick<AutomaticUpdate, 'ready' | 'pending' | 'failure' | 'deferral'>;
  /** The worker gave up before the installer had started, and opened this app again. */
  readonly updateFailed: boolean;
  /** Gives the proven installer's path. */
  download(item: UpdateItem, onStatus: (status: DownloadStatus) => void): Promise<string>;
  /** An update was loaded, or couldn't be. */
  onStaged?(): void;
  readonly t: Translator;
  readonly clock: Timers & Pick<Clock, 'now'>;
  isQuitting(): boolean;
  push(): void;
}

export interface StageUpdate {
  /** What is said of a build that isn't loaded by itself. */
  heldBack(build: number): UpdateState | undefined;
  /**
   * Loads the newest release. `explicit`: somebody asks for it. `automatic`: the restart is announced once it is ready.
   * This never fails, but gives what keeps the update from being loaded, if the user can change that.
   */
  stage(explicit?: boolean, options?: { readonly automatic?: boolean }): Promise<LastingError | undefined>;
}

export function createStaging(run: UpdateRun, parts: StagePartsOfRun): StageUpdate {
  const { automatic, clock, t, push } = parts;
  const { busy } = run;

  const labels = {
    connecting: () => t('Verbindung herstellen'),
    downloading: () => t('Update herunterladen'),
    verifying: () => t('Update und Prüfsumme prüfen'),
    ready: () => t('Download und Prüfung abgeschlossen'),
  };

  function heldBack(build: number): UpdateState | undefined {
    // If the update was put off, nobody needs to read of its failure either.
    const known = automatic.deferral(build) ?? automatic.failure(build);
    if (known || !parts.updateFailed) return known;
    return {
      status: 'available',
      message: t(
        'Die vorherige Update-Übergabe wurde sicher abgebrochen. Diese App läuft weiter; den nächsten Versuch startest du über Jetzt installieren.',
      ),
    };
  }

  /** Tells how far a download is, until `stop` is called. */
  function follow() {
    const startedAt = clock.now();
    let progressAt = startedAt;
    let pushedAt = startedAt;
    let pushedPhase = 'connecting';
    let [elapsedSeconds, waitingSeconds] = [0, 0];
    run.state = {
      status: 'downloading',
      phase: 'connecting',
      percent: 0,
      startedAt,
      progressAt,
      message: t('Verbindung für das Update wird hergestellt …'),
    };
    push();
    const stop = clock.every(1000, () => {
      elapsedSeconds++;
      waitingSeconds++;
      if (run.state.status !== 'downloading') return;
      run.state = { ...run.state, elapsedSeconds, waitingSeconds };
      push();
    });
    const onStatus = (status: DownloadStatus) => {
      const { phase, percent } = status;
      progressAt = clock.now();
      waitingSeconds = 0;
      run.state = {
        status: 'downloading',
        ...status,
        startedAt,
        progressAt,
        elapsedSeconds,
        waitingSeconds,
        message: `${labels[phase]()} · ${percent} %`,
      };
      if (phase === pushedPhase && phase !== 'ready' && Math.abs(progressAt - pushedAt) < PUSH_PAUSE) return;
      pushedAt = progressAt;
      pushedPhase = phase;
      push();
    };
    return { onStatus, stop };
  }

  /** A wrong installer isn't loaded for a while: nobody gains anything from the same wrong bytes again and again. */
  let retryPause: { readonly sha256: string; readonly length: number; readonly at: number } | undefined;
  const isPaused = ({ sha256 }: UpdateItem) =>
    retryPause?.sha256 === sha256 && Math.abs(clock.now() - retryPause.at) < retryPause.length;

  async function load(item: UpdateItem, announce: boolean): Promise<LastingError | undefined> {
    let obstacle: LastingError | undefined;
    busy.staging = true;
    const { onStatus, stop } = follow();
    try {
      const staged = { ...item, file: await parts.download(item, onStatus) };
      run.staged = staged;
      if (parts.isQuitting()) return undefined;
      run.state = {
        status: 'prepared',
        phase: 'ready',
        percent: 100,
        message: t(
          'Das aktuelle Update ist vollständig geprüft. Die Installation startest du bewusst über Geprüftes Update installieren.',
        ),
      };
      if (announce) automatic.ready(staged);
      retryPause = undefined;
    } catch (error) {
      // The installer may have been loaded again because its file was gone: then nothing is ready any more.
      run.staged = undefined;
      const lasting = error instanceof LastingError ? error : undefined;
      if (lasting?.problem === 'installer') {
        const length = Math.min(LONGEST_BACKOFF, retryPause?.sha256 === item.sha256 ? 2 * retryPause.length : BACKOFF);
        retryPause = { sha256: item.sha256, length, at: clock.now() };
      } else obstacle = lasting;
      run.state = {
        status: 'available',
        message: obstacle
          ? t.any(obstacle.message)
          : t('Das Update ist verfügbar. Der Hintergrunddownload wird bei der nächsten Prüfung erneut versucht.'),
      };
    } finally {
      stop();
      busy.staging = false;
      push();
      parts.onStaged?.();
    }
    return obstacle;
  }

  return {
    heldBack,
    async stage(explicit = false, { automatic: announce = true } = {}) {
      const { known } = run;
      const isBusy = busy.staging || busy.checking || busy.installing || (busy.selecting && !explicit);
      if (!known || isBusy || automatic.pending() === known.build) return undefined;
      if (!explicit && (heldBack(known.build) || isPaused(known))) return undefined;
      return load(known, announce);
    },
  };
}
