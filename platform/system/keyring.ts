// The desktop's keyring, which keeps one key for us. Whoever asks it may wait for as long as its owner is away.
import { spawn } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { KEY_LENGTH } from './sealed-box.ts';

/** The key, or why there is none: its owner hasn't opened the keyring, or there is none that takes a key. */
export type KeyringAnswer = Uint8Array | 'refused' | 'missing';
/** To `look` bothers nobody. To `ask` may need somebody who opens the keyring, and makes a key where there is none yet. */
export type AskKeyring = (how: 'look' | 'ask') => Promise<KeyringAnswer>;

/** The exit code of the process that asks. After any other failure there may well be a key. */
const MISSING = 4;
/** Milliseconds. An open keyring answers within a tenth of a second, and one whose service hangs doesn't at all. */
const LONGEST_LOOK = 3000;

export const askKeyring: AskKeyring = (how) =>
  new Promise((done) => {
    const program = fileURLToPath(new URL('./ask-keyring.mjs', import.meta.url));
    // Its input ends with this process, and so does the question.
    const child = spawn(process.execPath, [program, how], {
      stdio: ['pipe', 'pipe', 'ignore'],
      ...(how === 'look' ? { timeout: LONGEST_LOOK, killSignal: 'SIGKILL' } : {}),
    });
    let text = '';
    child.stdout.on('data', (part) => (text += part));
    child.once('error', () => done('refused'));
    child.once('close', (code) => {
      const key = Buffer.from(text, 'base64');
      done(key.length === KEY_LENGTH ? key : code === MISSING ? 'missing' : 'refused');
    });
  });
