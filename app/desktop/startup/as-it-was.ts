// An update or a failure starts the app again without being asked. If it was hidden, it stays hidden.
import { join } from 'node:path';
import { readSettings } from '../settings/settings-store.ts';
import type { StartOptions } from './start-options.ts';

export function asItWas(options: StartOptions, dataDir: string): StartOptions {
  const { failedAt, hidden, updated, updateFailed } = options;
  if (hidden || !(updated || updateFailed || failedAt !== undefined)) return options;
  try {
    return { ...options, hidden: readSettings(join(dataDir, 'settings.json')).endedHidden === true };
  } catch {
    // The start itself tells what is wrong with the settings.
    return options;
  }
}
