// The start of the app: what must stand first, then its areas, and the way out when one of them fails.
import { ensureFolder } from '../../../platform/files/folders.ts';
import type { ShowBox } from '../../../platform/shell/box.ts';
import { MissingSandbox } from '../../../platform/shell/failed-start.ts';
import type { Browser } from '../../../platform/shell/launch.ts';
import type { System } from '../../../platform/system/system.ts';
import { createInterfaceBundles } from '../updates/interface-bundles.ts';
import { createLifecycleLog } from '../updates/lifecycle-log.ts';
import { argumentsFor, FAILED_AT, recover } from '../updates/startup-recovery.ts';
import { createApp } from './app.ts';
import { type Environment, realEnvironment } from './environment.ts';
import { failureReason } from './failure-reason.ts';
import { createFailures } from './failures.ts';
import { layGround } from './ground.ts';
import { type Language, nativeTranslator, resolveLanguage } from './native-ui-language.ts';
import type { Preview } from './preview-mode.ts';
import { createReadiness } from './readiness.ts';
import { createShutdown } from './shutdown.ts';
import { startAreas } from './start-areas.ts';
import { type StartOptions, withoutLinks } from './start-options.ts';

export interface StartInput {
  readonly options: StartOptions;
  readonly system: System;
  readonly systemLanguage: Language;
  readonly dataDir: string;
  readonly preview: Preview | undefined;
  readonly showBox: ShowBox;
  /** The browser that will show the windows, already on its way. */
  readonly browser?: Browser | undefined;
  /**
   * Says who reacts, from now on, when somebody starts the app again with other arguments. If `react` gives false, the
   * other start goes on by itself, once this app has ended.
   */
  onSecondStart(react: (args: readonly string[]) => unknown): void;
}

/** What has to stand before anything can fail: the diary, the interface to show, and the way out. */
function prepare({ options, dataDir, systemLanguage, showBox }: StartInput, environment: Environment) {
  const { exit, program, relaunch } = environment;
  ensureFolder(dataDir);
  const log = createLifecycleLog(dataDir, program.version);
  log(options.updated ? 'startup-after-update' : 'startup');
  const shutdown = createShutdown((place) =>
    log(place === 'settings' ? 'workspace-save-failed' : `${place}-end-failed`),
  );
  shutdown.add('settings', () => log('shutdown'));
  const bundles = createInterfaceBundles({ profile: dataDir, installed: program.pages });
  /** Known once the settings are read. */
  const language = { preferred: (): string | undefined => undefined };
  const t = nativeTranslator(() => resolveLanguage(language.preferred(), systemLanguage));
  const isQuitting = () => shutdown.quitting;
  const failure = { reason: '' };
  const ask = async () => {
    log('startup-recovery');
    const { restoreInterface } = bundles;
    await recover({ showBox, t, args: options.args, ...failure, restoreInterface, relaunch, exit });
  };
  const readiness = createReadiness({ isQuitting, recover: ask });
  shutdown.add('timers', readiness.stop);
  const failures = createFailures({
    lastEnd: options.failedAt,
    log,
    isQuitting,
    end: shutdown.run,
    ask: () => void ask(),
    restart(now) {
      relaunch([...argumentsFor(withoutLinks(options)), `${FAILED_AT}${now}`]);
      exit(1);
    },
  });
  environment.onFailure(failures);
  return { log, shutdown, bundles, language, t, readiness, failure, failures };
}
export type Prepared = ReturnType<typeof prepare>;

export async function start(startInput: StartInput, environment: Environment = realEnvironment): Promise<void> {
  const prepared = prepare(startInput, environment);
  try {
    const app = createApp(await layGround(startInput, prepared, environment));
    environment.onSignal(app.quit);
    await startAreas(app);
  } catch (error) {
    // If somebody ends the app while it starts, what the start waits for goes away.
    if (prepared.shutdown.quitting) return;
    prepared.failure.reason = failureReason(error, startInput.dataDir, prepared.t);
    console.error(prepared.failure.reason || error);
    // Then no dialogue can be shown either.
    if (error instanceof MissingSandbox) return environment.exit(1);
    // The browser's empty window would only puzzle people beside the dialogue for the recovery.
    startInput.browser?.process.kill();
    prepared.readiness.recover();
    // There is nothing to bring forward, but an installer must not wait for a dialog that nobody answers.
    startInput.onSecondStart((args) => {
      if (args.includes('--quit-for-update')) environment.exit(0);
    });
  }
}
