// What the repair dialogue asks for. Only updates and the choice of the interface are touched, never anything personal.
import type { Box } from '../../../platform/shell/questions.ts';
import { releaseInfo } from '../../shared/updates/release-info.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import type { Translator } from '../startup/native-ui-language.ts';
import type { Handler, HandlersOf } from '../windows/handlers.ts';
import { clearPartial, emptyOr, inspect, record } from './app-repair.ts';
import type { AutomaticUpdate } from './automatic-update.ts';
import type { CheckResult } from './find-update.ts';
import { type InstallReply, isSameUpdate } from './install-latest.ts';
import type { StageUpdate } from './stage-update.ts';
import type { UpdateRun } from './update-run.ts';

type Names = 'open-repair' | 'inspect-app' | 'prepare-repair' | 'retry-update' | 'restore-interface';

export interface RepairParts {
  readonly run: UpdateRun;
  readonly automatic: Pick<AutomaticUpdate, 'defer'>;
  readonly staging: Pick<StageUpdate, 'stage'>;
  findUpdate(manual: boolean): Promise<CheckResult>;
  install(): InstallReply | Promise<InstallReply>;
  /** The profile folder. */
  readonly root: string;
  /** The folder with the program that installs updates. */
  readonly worker: string;
  readonly config: Pick<AppSettings, 'updateFailure'>;
  readonly t: Translator;
  isQuitting(): boolean;
  push(): void;
  /** Shows the dialogue in the main window, beside a bridge to the browsers that works. */
  open(): Promise<void>;
  ask(question: Box): Promise<number>;
  /** Whether nothing would be lost that no draft keeps. */
  mayRestart(): Promise<boolean>;
  /** Whether the next start shows another interface. */
  restoreInterface(): boolean;
  /** Saves the drafts and the settings, and lets nobody type on. Gives the way to undo that, if all drafts are safe. */
  saveAll(): Promise<(() => void) | undefined>;
  restart(): void;
}

const WAIT = { ok: false, error: 'Bitte die laufende Updatevorbereitung abwarten.' } as const;

export function createRepairRequests(parts: RepairParts): HandlersOf<Names> {
  const { run, root, t } = parts;
  const { busy } = run;
  const isBusy = () => Object.values(busy).includes(true) || parts.isQuitting();

  const nothingNewer = () => ({
    ok: true as const,
    message: t(
      'Es gibt keine neuere passende veröffentlichte Version. Profile und Einstellungen wurden nicht verändert.',
    ),
  });

  async function prepare() {
    if (isBusy()) return WAIT;
    busy.repairing = true;
    try {
      const found = await parts.findUpdate(true);
      if (!found.ok) return found;
      const { known } = run;
      if (!known) return nothingNewer();
      parts.automatic.defer(known.build);
      const { removed } = clearPartial(root);
      const obstacle = await parts.staging.stage(true, { automatic: false });
      const ok = isSameUpdate(run.staged, known);
      record(root, { operation: 'prepare', ok, build: known.build, removed });
      if (!ok) {
        return {
          ok,
          error:
            obstacle?.message ?? 'Der Download konnte noch nicht vollständig geprüft werden. Die App bleibt geöffnet.',
        };
      }
      const message = t(
        'Updatebereich geprüft; {count} unterbrochene Downloads bereinigt. Version {version} ist vorbereitet. Die Installation startet erst mit deinem Installationsklick.',
        { count: removed, version: known.version },
      );
      return { ok, message };
    } catch (error) {
      console.error(error);
      return {
        ok: false,
        error: 'Der Updatebereich konnte nicht repariert werden. Profile und Einstellungen wurden nicht verändert.',
      };
    } finally {
      busy.repairing = false;
      parts.push();
    }
  }

  async function retry() {
    // The button is always there: a user who is told to wait for an update that doesn't exist would wait for ever.
    if (!run.known && !isBusy()) {
      const found = await parts.findUpdate(true);
      if (!found.ok) return found;
      if (!run.known) return nothingNewer();
    }
    const reply = await parts.install();
    const { known, state } = run;
    try {
      record(root, { operation: 'retry', ok: reply.ok, build: known?.build, code: state.code });
    } catch {
      // A note that can't be written says nothing about the installation.
    }
    return reply;
  }

  async function restore() {
    if (isBusy()) return WAIT;
    const choice = await parts.ask({
      title: t('Tivora · Oberfläche wiederherstellen'),
      text: t('Die letzte geprüfte Oberfläche wiederherstellen?'),
      detail: t(
        'Es wird nur ein vorhandenes signiertes Oberflächenpaket zurückgesetzt. App-Kern, Konten, Chats, Entwürfe und Browser-Kopplungen werden nicht zurückgesetzt. Ein defekter nativer Updateaufruf wird dadurch nicht repariert.',
      ),
      buttons: [t('Oberfläche wiederherstellen'), t('Abbrechen')],
      careful: true,
    });
    if (choice !== 0) return { ok: true, message: t('Oberfläche unverändert.') };
    if (!(await parts.mayRestart())) {
      const error = t(
        'Im Control Room steht noch etwas, das nicht gespeichert ist. Speichere oder verwirf es, und stelle die Oberfläche dann wieder her.',
      );
      return { ok: false, error };
    }
    // An update may have begun while somebody thought about the question.
    if (isBusy()) return WAIT;
    if (!parts.restoreInterface()) {
      const message = t(
        'Es ist kein anderer geprüfter Oberflächenstand vorhanden. Der App-Kern wurde nicht verändert.',
      );
      return { ok: true, message };
    }
    const goOn = await parts.saveAll();
    if (!goOn) return { ok: false, error: t('Ein Entwurf konnte nicht gesichert werden.') };
    try {
      record(root, { operation: 'ui-rollback', ok: true });
    } catch (error) {
      // The app goes on, and the next start shows the other interface.
      goOn();
      throw error;
    }
    parts.restart();
    return { ok: true, message: t('Die geprüfte Oberfläche wird neu gestartet.') };
  }

  const plain = <Name extends Names>(work: () => ReturnType<Handler<Name>['run']>) => ({
    check: emptyOr('Diese Reparaturaktion nimmt keine Parameter an.'),
    run: work,
  });
  return {
    'open-repair': plain<'open-repair'>(async () => {
      await parts.open();
      return { ok: true, opened: true, capability: 1 };
    }),
    'inspect-app': plain<'inspect-app'>(() => {
      const { version, build } = releaseInfo;
      const { updateFailure: failure } = parts.config;
      return { ok: true, repair: inspect({ root, worker: parts.worker, version, build, failure, update: run.state }) };
    }),
    'prepare-repair': plain<'prepare-repair'>(prepare),
    'retry-update': plain<'retry-update'>(retry),
    'restore-interface': plain<'restore-interface'>(restore),
  };
}
