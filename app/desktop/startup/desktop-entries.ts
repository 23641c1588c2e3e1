// What the desktop starts and opens with this app. Only an installation may say so: a checkout would take
// the place of the one that the user has.
import type { System } from '../../../platform/system/system.ts';

export interface DesktopEntries {
  /** Starts the app, hidden, when its user signs in. */
  startWithSystem(on: boolean): void;
  /** Links of ours, in notifications and on web pages, lead here. */
  takeLinks(): void;
}

export function createDesktopEntries(
  system: Pick<System, 'loginItem' | 'handleLinks'>,
  allowed: boolean,
  failed: (what: string) => void,
): DesktopEntries {
  const attempt = (what: string, run: () => Promise<void>) => {
    if (allowed) void run().catch(() => failed(what));
  };
  return {
    startWithSystem(on) {
      attempt('login-item', async () => {
        // The app's earlier name would start it a second time.
        await system.loginItem({ name: 'Brennquist', on: false, args: [] });
        await system.loginItem({ name: 'Tivora', on, args: ['--hidden'] });
      });
    },
    takeLinks: () => attempt('links', () => system.handleLinks('tivora', 'Tivora')),
  };
}
