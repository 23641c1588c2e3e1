// What a snapshot says of the app itself.
import type { ShellWindow } from '../../../platform/shell/shell.ts';
import type { System } from '../../../platform/system/system.ts';
import type { AppState, WindowKey } from '../../shared/app-state.ts';
import { releaseInfo, versionLabel } from '../../shared/updates/release-info.ts';
import type { Translator } from './native-ui-language.ts';
import { PROGRAM } from './program.ts';

type AppFacts = Pick<
  AppState,
  'surface' | 'version' | 'displayVersion' | 'capabilities' | 'update' | 'browserSetupPending' | 'dashboardVisible'
>;

export function appFacts(given: {
  readonly key: WindowKey;
  readonly system: System;
  readonly t: Translator;
  readonly main: ShellWindow | undefined;
  readonly browserSetupPending: boolean;
}): AppFacts {
  const { key, system, t, main, browserSetupPending } = given;
  const windows = system.platform === 'win32';
  return {
    surface: key,
    version: PROGRAM.version,
    displayVersion: `${versionLabel(PROGRAM.version, releaseInfo.build)} · ${releaseInfo.designVersion ?? 'D1'}`,
    capabilities: {
      platform: system.platform,
      nativeWindows: true,
      appRepair: windows ? 1 : 0,
      operatorMessages: 1,
      sessionVersion: releaseInfo.version,
      tray: system.can.tray,
      autoStart: system.can.loginItem && PROGRAM.installed,
    },
    update: { status: 'idle', message: t('Updates behalten Einstellungen und Browser-Kopplungen.') },
    browserSetupPending,
    dashboardVisible: key !== 'main' || (main?.visible === true && main.bounds.state !== 'minimised'),
  };
}
