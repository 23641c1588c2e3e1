// The words that the server's start takes, by itself or together with the app.
import { type ParseArgsConfig, parseArgs } from 'node:util';

export const SERVER_OPTIONS = {
  role: { type: 'string', multiple: true },
  'reset-factor': { type: 'string', multiple: true },
  shell: { type: 'boolean', default: false },
} as const;

/** What somebody typed makes no sense to the server. Its message tells them. */
export class WrongWord extends Error {}

/** Reads this start's words, or ends it and says which one is wrong. */
export function readCommandLine<const Config extends ParseArgsConfig>(config: Config) {
  try {
    return parseArgs(config);
  } catch (error) {
    // Further sentences tell how one would write rarer things, such as a value that begins with a dash.
    const [reason = ''] = String((error as Error).message).split(/\.\s/);
    console.error(reason.replace('is ambiguous', 'missing'));
    process.exit(1);
  }
}
