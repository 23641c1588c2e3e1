// What a snapshot says of the app itself.
import type { AppState, WindowKey } from '../../shared/app-state.ts';
import { releaseInfo, versionLabel } from '../../shared/updates/release-info.ts';
import type { App } from './app.ts';

type AppFacts = Pick<AppState, 'version' | 'displayVersion' | 'capabilities'>;

export function appFacts({ program, system }: App): AppFacts {
  const windows = system.platform === 'win32';
  return {
    version: program.version,
    displayVersion: `${versionLabel(program.version, releaseInfo.build)} · ${releaseInfo.designVersion ?? 'D1'}`,
    capabilities: {
      platform: system.platform,
      nativeWindows: true,
      appRepair: windows || program.runner ? 1 : 0,
      operatorMessages: 1,
      sessionVersion: releaseInfo.version,
      tray: system.can.tray,
      autoStart: system.can.loginItem && program.installed,
    },
  };
}

export function windowFacts({ appWindows }: App, key: WindowKey): Pick<AppState, 'surface' | 'dashboardVisible'> {
  const { main } = appWindows;
  return {
    surface: key,
    dashboardVisible: key !== 'main' || (main?.visible === true && main.bounds.state !== 'minimised'),
  };
}
