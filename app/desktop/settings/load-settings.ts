// Makes the settings record, which the whole app reads and changes, from the file.
import { join } from 'node:path';
import { readRegularFile } from '../../../platform/files/read-regular.ts';
import type { Secrets } from '../../../platform/system/system.ts';
import type { Preview } from '../startup/preview-mode.ts';
import { type AppSettings, globalSettings } from './app-settings.ts';
import { cleanManualPages } from './clean-pages.ts';
import { applyDeployment } from './deployment.ts';
import { takeInstallerSelection } from './installer-selection.ts';
import { pairingSecrets } from './pairing-secrets.ts';
import { createProfiles, type Profiles } from './settings-profiles.ts';
import { readSettings } from './settings-store.ts';

export interface LoadedSettings {
  readonly file: string;
  readonly config: AppSettings;
  readonly profiles: Profiles;
  readonly pairing: Secrets;
  /** The installer's choice of browsers still waits to be set up. */
  readonly browserSetupPending: boolean;
}

export function loadSettings(options: {
  readonly dataDir: string;
  readonly appData: string;
  readonly secrets: Secrets;
  readonly preview: Preview | undefined;
  /** The connection that the installation was shipped with. */
  readonly connectionFile: string;
}): LoadedSettings {
  const { dataDir, appData, secrets, preview, connectionFile } = options;
  const file = join(dataDir, 'settings.json');
  const storedSettings = readSettings(file);
  const pairing = pairingSecrets(dataDir, secrets);
  const global = globalSettings(storedSettings, secrets, pairing);
  const browserSetupPending = takeInstallerSelection(global, appData, dataDir);
  applyDeployment(global, readText(connectionFile), storedSettings.serverUrl !== undefined);
  preview?.apply(global);
  // Only now server and account are final, and with them the profile.
  const { config, profiles } = createProfiles(global, storedSettings);
  config.manualPages = cleanManualPages(config.manualPages);
  return { file, config, profiles, pairing, browserSetupPending };
}

function readText(file: string): string | undefined {
  try {
    return readRegularFile(file, 65_536).toString('utf8');
  } catch {
    return undefined;
  }
}
