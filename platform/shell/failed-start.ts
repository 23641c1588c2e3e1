// Why a browser doesn't come up. It starts once more to say so: whatever took its words down all the time would grow as long
// as it runs, or end the programs that it has opened for somebody.
import { type ChildProcess, spawn } from 'node:child_process';
import { UserError } from '../../app/shared/user-error.ts';

/** Milliseconds. What still runs after that says nothing new. */
const TIMEOUT = 5000;

/**
 * Most containers let nobody build the sandbox that keeps strange websites apart from the computer, and some systems only
 * the browsers that they have installed themselves.
 */
export class MissingSandbox extends UserError {
  constructor() {
    super(
      'Der Browser kann hier keine Sandbox aufbauen, die den Computer vor fremden Websites schützt. Ohne sie startet Tivora nur mit: npm start -- --no-sandbox',
    );
  }
}

/** Gives the error to tell, or the first one if the browser has nothing to say. */
export async function explainFailure(browser: ChildProcess, error: unknown): Promise<unknown> {
  const said = await lastWords(browser);
  if (/No usable sandbox|SUID sandbox helper|Failed to move to new namespace/.test(said)) return new MissingSandbox();
  const reason = gist(said);
  return reason ? UserError.of(`${browser.spawnfile}: ${reason}`, { cause: error }) : error;
}

function lastWords({ spawnfile, spawnargs }: ChildProcess): Promise<string> {
  const again = spawn(spawnfile, [...spawnargs.slice(1), '--no-startup-window'], {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    timeout: TIMEOUT,
    killSignal: 'SIGKILL',
    windowsHide: true,
  });
  // With nobody at the other end of its DevTools pipe, a browser that does come up now ends by itself.
  for (const end of again.stdio.slice(3)) end?.destroy();
  let said = '';
  again.stderr?.setEncoding('utf8').on('data', (part) => (said += part));
  return new Promise((done) => {
    // One that comes up this time has nothing to do with what it says by the way.
    again.once('close', (code) => done(code === 0 ? '' : said));
    again.once('error', () => done(said));
  });
}

/** The last lines, but for where in the memory it was, and for the desktop's bus, which no browser needs. */
function gist(said: string): string {
  const lines = said
    .split('\n')
    .filter((line) => /\w/.test(line) && !/dbus|^#\d|^ +\w+: [\da-f]{16}|^\[end/.test(line));
  return lines
    .slice(-3)
    .map((line) => line.replace(/^\[[^\]]*\] /, '').slice(0, 300))
    .join('\n');
}
