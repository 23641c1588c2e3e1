// The start in repair mode: no profile is opened, and nothing runs but the window that lets somebody choose one.
import { removeFolder } from '../../../platform/files/folders.ts';
import { createShell } from '../../../platform/shell/chromium.ts';
import { relaunch } from '../../../platform/system/relaunch.ts';
import type { System } from '../../../platform/system/system.ts';
import { runInThread } from '../../../platform/system/thread.ts';
import type { RepairJob } from '../recovery/repair-thread.ts';
import { openRepair } from '../recovery/repair-window.ts';
import { isolate } from '../settings/profile-folder.ts';
import { argumentsFor } from '../updates/startup-recovery.ts';
import { realEnvironment } from './environment.ts';
import type { Language, Translator } from './native-ui-language.ts';
import type { StartOptions } from './start-options.ts';

export interface RepairStart {
  readonly system: System;
  readonly options: StartOptions;
  readonly systemLanguage: Language;
  readonly t: Translator;
  readonly reason: string;
}

export async function repairProfile({ system, options, systemLanguage, t, reason }: RepairStart): Promise<void> {
  const { appData, temporary } = system.folders();
  const dataDir = isolate(temporary);
  const { executable, pages, starter } = realEnvironment.program;
  // The installation's starter may wait for this program's end, under the app's name.
  const ignorePids = starter && starter !== executable ? [process.pid, process.ppid] : [process.pid];
  const { headless, debuggingPort } = options;
  try {
    await openRepair({
      dataDir,
      appData,
      pages,
      reason: t.any(reason),
      language: systemLanguage,
      t,
      openShell: (given) => createShell({ ...given, headless, debuggingPort }),
      run: (choice, onProgress) => {
        const job: RepairJob = { appData, ignorePids, ...(choice === undefined ? {} : { choice }) };
        return runInThread(new URL('../recovery/repair-thread.ts', import.meta.url), job, onProgress);
      },
      openPath: system.openPath,
      relaunch: () => relaunch(argumentsFor(options.args)),
      exit: realEnvironment.exit,
      onSignal: realEnvironment.onSignal,
    });
  } catch (error) {
    removeFolder(dataDir);
    throw error;
  }
}
