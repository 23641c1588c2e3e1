// An app that starts again by itself stays hidden if it was.
import { join } from 'node:path';
import { readSettings } from '../settings/settings-store.ts';
import { type StartOptions, startsByItself } from './start-options.ts';

export function asItWas(options: StartOptions, dataDir: string): StartOptions {
  if (options.hidden || !startsByItself(options)) return options;
  try {
    return { ...options, hidden: readSettings(join(dataDir, 'settings.json')).endedHidden === true };
  } catch {
    // The start itself tells what is wrong with the settings.
    return options;
  }
}
