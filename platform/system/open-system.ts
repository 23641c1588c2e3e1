import { desktopSecrets, headlessSecrets } from './desktop-secrets.ts';
import { linuxSystem } from './linux.ts';
import type { System } from './system.ts';

/** Without a desktop there is no keyring to ask, so such a start brings a secret storage of its own. */
export async function openSystem(): Promise<System> {
  if (process.platform !== 'win32') return linuxSystem();
  const { windowsSystem } = await import('./windows.ts');
  return windowsSystem();
}

/** Gives the system the secret storage of this profile. On Windows, all profiles share the system's own. */
export const withDesktop = (system: System, dataDir: string): System =>
  system.platform === 'linux' ? { ...system, secrets: desktopSecrets(dataDir) } : system;

export const withoutDesktop = (system: System, dataDir: string): System => ({
  ...system,
  can: { ...system.can, tray: false },
  secrets: headlessSecrets(dataDir),
  notify: async () => undefined,
  tray: () => null,
});
