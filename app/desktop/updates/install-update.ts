// From the wish to install to the end of the app. Whatever fails before a worker has taken over leaves the app as it
// was, and is told.
import type { Translator } from '../startup/native-ui-language.ts';
import type { AutomaticUpdate } from './automatic-update.ts';
import { LastingError } from './download-file.ts';
import { isFailedPhase, isUpdateCode, PREPARATION_FAILED, PREPARE_RESTART } from './failure-names.ts';
import { HandoffError, type HandoffStatus, type HandoffTask, type LaunchInstaller } from './handoff.ts';
import { type InstallReply, installLatest, isSameUpdate } from './install-latest.ts';
import type { LogEvent } from './lifecycle-log.ts';
import { FeedAway, type UpdateItem } from './release-feed.ts';
import type { StageUpdate } from './stage-update.ts';
import type { StagedUpdate, UpdateRun } from './update-run.ts';

export interface InstallParts {
  readonly automatic: Pick<AutomaticUpdate, 'defer' | 'fail' | 'pending' | 'postpone' | 'retry' | 'stop'>;
  readonly staging: Pick<StageUpdate, 'stage'>;
  check(): Promise<UpdateItem | undefined>;
  /** Proves the installer once more, and loads it anew when somebody changed it. */
  prove(item: StagedUpdate): Promise<string>;
  /** Whether nothing would be lost that no draft keeps. `unasked`: nobody has chosen this moment. */
  mayRestart(unasked: boolean): Promise<boolean>;
  /** Saves what was typed, and lets nobody type on. Gives the way to undo that, or nothing if something isn't safe. */
  prepareWindows(): Promise<(() => void) | undefined>;
  /** Notes a failure until a start in this build or a newer one: an installer that fails tells nobody. */
  expect(build: number | undefined): void;
  readonly launchInstaller: LaunchInstaller;
  /** The program that is opened when the worker gives up before the installer has started. */
  readonly restartExecutable: string;
  /** Ends the app, because the worker waits for that: from here there is no way back. */
  close(): void;
  readonly log: LogEvent;
  readonly t: Translator;
  isQuitting(): boolean;
  push(): void;
}

const codeOf = (error: unknown): string => {
  const { code } = error as { code?: unknown };
  return isUpdateCode(code) ? code : PREPARATION_FAILED;
};

export function createInstallation(run: UpdateRun, parts: InstallParts): (unasked?: boolean) => Promise<InstallReply> {
  const { automatic, log, t, isQuitting, push } = parts;
  const { busy } = run;

  const doing: Readonly<Record<string, () => string>> = {
    'start-native-worker': () => t('Unabhängigen nativen Windows-Helfer starten'),
    'native-worker-fallback': () => t('Alternativen geprüften Windows-Übergabeweg vorbereiten'),
    'prepare-restart': () => t('Bisherige App für den sicheren Wiederanlauf prüfen'),
    'start-update-worker': () => t('Unabhängigen Windows-Updateprozess starten'),
    'worker-ready': () => t('Windows-Updateprozess bestätigt · App wird neu gestartet'),
  };
  const failedAt: Readonly<Record<string, () => string>> = {
    'start-native-worker': () => t('Nativen Windows-Helfer starten'),
    'latest-release': () => t('Neueste Version bestätigen'),
    'prepare-restart': () => t('Wiederanlauf prüfen'),
    'start-update-worker': () => t('Windows-Updateprozess starten'),
    'wait-worker': () => t('Windows-Bestätigung abwarten'),
    'open-installer': () => t('Installationsdatei öffnen'),
    'validate-metadata': () => t('Updateangaben prüfen'),
  };

  function onStatus({ phase }: HandoffStatus): void {
    run.state = { status: 'installing', phase, message: (doing[phase] ?? (() => t('Updateprozess vorbereiten')))() };
    log(`installer-${phase}`);
    push();
  }

  async function handOver(file: string): Promise<void> {
    const { staged } = run;
    if (!staged || staged.file !== file) throw new Error('No proven installer for this file');
    const installer = await parts.prove(staged);
    if (isQuitting()) throw new Error('The app ends without an update');
    parts.expect(staged.build);
    log('installer-handoff-requested');
    const { size, sha256 } = staged;
    const task: HandoffTask = { size, sha256, restartExecutable: parts.restartExecutable, onStatus };
    await parts.launchInstaller(installer, task);
    log('installer-handoff-ready');
  }

  async function performInstall(file: string, unasked: boolean): Promise<InstallReply> {
    if (busy.installing || busy.checking || isQuitting()) {
      return { ok: false, error: 'Die Aktualisierung läuft bereits.' };
    }
    busy.installing = true;
    let goOn = () => {};
    try {
      // If the installer is gone, it loads anew: better now than while nobody can type.
      if (run.staged) await parts.prove(run.staged);
      const writeOn = await parts.prepareWindows();
      if (!writeOn) {
        busy.installing = false;
        automatic.postpone(run.known?.build);
        return unasked ? { ok: true } : { ok: false, error: t('Ein Entwurf konnte nicht gesichert werden.') };
      }
      goOn = writeOn;
      run.state = {
        status: 'installing',
        message: t('Geprüftes Update wird installiert. Tivora startet anschließend neu.'),
      };
      push();
      await handOver(file);
    } catch (error) {
      goOn();
      busy.installing = false;
      const code = codeOf(error);
      const { phase } = error as { phase?: unknown };
      const failedPhase = isFailedPhase(phase) ? phase : PREPARE_RESTART;
      log(`installer-handoff-failed:${code}:${failedPhase}`);
      const step = (failedAt[failedPhase] ?? (() => t('Update vorbereiten')))();
      const message = t(
        'Das Update konnte bei „{phase}“ nicht gestartet werden. Die bisherige App bleibt verfügbar. Automatische Wiederholungen sind für diese Version angehalten. Bitte „Erneut versuchen“ anklicken. ({code})',
        { phase: step, code },
      );
      automatic.fail((run.staged ?? run.known)?.build ?? 0, { message, code, failedPhase });
      return { ok: false, error: message };
    }
    parts.close();
    return { ok: true };
  }

  async function select(unasked: boolean): Promise<InstallReply> {
    return installLatest({
      check: parts.check,
      onLatest(item) {
        run.known = item;
      },
      async stage(item) {
        if (isSameUpdate(run.staged, item)) return run.staged;
        const obstacle = await parts.staging.stage(true, { automatic: false });
        if (obstacle) throw obstacle;
        return run.staged;
      },
      async install(item) {
        // This isn't asked any earlier: while an installer loads, there is time to write something.
        const mayRestart = await parts.mayRestart(unasked);
        if (unasked && automatic.pending() === undefined) {
          // "Später" was pressed in the moment in which the restart begins, before the banner was gone.
          automatic.defer(item.build);
          return { ok: true };
        }
        if (!mayRestart) {
          automatic.postpone(item.build);
          // A user who didn't ask needs no answer.
          if (unasked) return { ok: true };
          const error = t(
            'Im Control Room steht noch etwas, das nicht gespeichert ist. Speichere oder verwirf es, und installiere das Update dann.',
          );
          return { ok: false, error };
        }
        automatic.retry(item.build);
        parts.expect(undefined);
        return performInstall(item.file, unasked);
      },
    });
  }

  return async function installLatestPreparedUpdate(unasked = false) {
    if (Object.values(busy).includes(true) || isQuitting()) {
      return { ok: false, error: 'Eine Updatevorbereitung läuft bereits.' };
    }
    busy.selecting = true;
    automatic.stop();
    run.state = {
      status: 'checking',
      phase: 'latest-release',
      message: t('Neueste veröffentlichte Version vor der Installation erneut bestätigen …'),
    };
    push();
    try {
      const reply = await select(unasked);
      if (reply.ok && reply.current) {
        run.known = undefined;
        run.state = { status: 'current', message: reply.message ?? '' };
      }
      return reply;
    } catch (error) {
      if (error instanceof LastingError || error instanceof FeedAway) {
        // Nothing speaks against the update: it comes by itself once there is room, or a network.
        automatic.retry(run.known?.build ?? 0);
        const message = t.any(error.message);
        run.state = { status: 'available', message };
        return unasked ? { ok: true } : { ok: false, error: message };
      }
      if (unasked && error instanceof HandoffError) {
        // A newer release took its place, and couldn't be loaded at once. The next check goes on with that one.
        automatic.retry(run.known?.build ?? 0);
        return { ok: true };
      }
      const code = codeOf(error);
      const message = t(
        'Das aktuelle Update konnte nicht sicher bestätigt werden. Die bisherige App bleibt geöffnet. Bitte App prüfen und reparieren öffnen. ({code})',
        { code },
      );
      automatic.fail(run.known?.build ?? 0, { message, code, failedPhase: 'latest-release' });
      return { ok: false, error: message };
    } finally {
      busy.selecting = false;
      push();
    }
  };
}
