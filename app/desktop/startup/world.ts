// What a start does to the world outside its profile folder. Whole apps run in memory with another one.
import { type HostMapping, readHostMapping } from '../../../platform/network/host-mapping.ts';
import { createShell } from '../../../platform/shell/chromium.ts';
import type { Shell, ShellOptions } from '../../../platform/shell/shell.ts';
import { relaunch } from '../../../platform/system/relaunch.ts';

export interface World {
  openShell(options: ShellOptions): Promise<Shell>;
  mapping(): HostMapping | undefined;
  relaunch(args: readonly string[]): void;
  exit(code: number): void;
  /** Somebody outside wants the app to end. */
  onSignal(end: () => void): void;
}

export const realWorld: World = {
  openShell: createShell,
  mapping: readHostMapping,
  relaunch,
  exit: (code) => process.exit(code),
  onSignal(end) {
    for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, end);
  },
};
