// Takes over the browsers that somebody ticked in the installer: once for each of its runs.
import { join } from 'node:path';
import { removeFolder } from '../../../platform/files/folders.ts';
import { readRegularFile } from '../../../platform/files/read-regular.ts';
import { writeFileSafely } from '../../../platform/files/safe-write.ts';
import type { GlobalSettings } from './app-settings.ts';
import {
  decodeSelection,
  type InstallerBrowserSelection,
  parseInstallerSelection,
  selectionText,
} from './browser-selection.ts';

const LIMIT = 16_384;

function readInstallerSelection(file: string): InstallerBrowserSelection | null {
  try {
    return parseInstallerSelection(decodeSelection(readRegularFile(file, LIMIT)));
  } catch {
    return null;
  }
}

/** True when a browser setup waits to be started. */
export function takeInstallerSelection(config: GlobalSettings, appData: string, dataDir: string): boolean {
  const staged = join(appData, 'Tivora-Setup', 'browser-selection.ini');
  const selectionFile = join(dataDir, 'browser-selection.ini');
  const stagedSelection = readInstallerSelection(staged);
  if (stagedSelection) {
    try {
      writeFileSafely(selectionFile, selectionText(stagedSelection));
      removeFolder(staged);
    } catch {
      // The choice counts all the same; the next start moves its file.
    }
  }
  const requested = stagedSelection ?? readInstallerSelection(selectionFile);
  if (!requested || requested.request === config.browserSetupRequest) return false;
  config.browserSetupSelected = [...requested.selected];
  config.browserSetupRequest = requested.request;
  return requested.selected.length > 0;
}
