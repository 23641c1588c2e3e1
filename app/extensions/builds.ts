// What the Firefox build does differently.
import type { Platform } from '../shared/browsers/extension-messages.ts';
import type { BrowserApi } from './browser-api.ts';

export interface Build {
  readonly platform: Platform;
  /** Nothing works before the user's first choice, and the connection to the app has a switch of its own. */
  readonly asksFirst: boolean;
  /** The browser itself asks its user as well before there are hints on pages. */
  readonly asksConsent: boolean;
  /** The browser lets a socket wait, for up to a minute, once others to the same address have failed. */
  readonly delaysSockets: boolean;
  /** Waits before the next attempts to connect; the last one stays. */
  readonly reconnectDelays: readonly number[];
  /** The stored settings of which a new value starts the connection afresh. */
  readonly restartedBy: readonly string[];
}

const CHROMIUM: Build = {
  platform: 'chromium',
  asksFirst: true,
  asksConsent: false,
  delaysSockets: false,
  reconnectDelays: [5_000, 10_000, 20_000, 40_000, 60_000],
  restartedBy: ['pairingToken', 'enabled', 'nativeEnabled', 'grantSetupComplete'],
};
const FIREFOX: Build = {
  platform: 'firefox',
  asksFirst: false,
  asksConsent: true,
  delaysSockets: true,
  reconnectDelays: [5_000],
  restartedBy: ['pairingToken', 'enabled'],
};

export const buildOf = (api: BrowserApi): Build =>
  api.runtime.getManifest().browser_specific_settings ? FIREFOX : CHROMIUM;

/** Whether the user lets this browser profile share its tabs. */
export const isSharing = (build: Build, stored: Readonly<Record<string, unknown>>): boolean =>
  (!build.asksFirst || stored.grantSetupComplete === true) && stored.enabled !== false;
