// The desktop's keyring, which keeps one key for us. Whoever asks it may wait for as long as its owner is away.
import { spawn } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { timers } from '../time/timers.ts';
import { KEY_LENGTH } from './sealed-box.ts';

/** The key, or why there is none: its owner hasn't opened the keyring, or there is none that takes a key. */
export type KeyringAnswer = Uint8Array | 'refused' | 'missing';
/** Calls `isLocked` as soon as the answer seems to need somebody who opens the keyring. */
export type AskKeyring = (isLocked: () => void) => Promise<KeyringAnswer>;

/** The exit code of the process that asks. After any other failure there may well be a key. */
const MISSING = 4;
/** Milliseconds. An open keyring answers within ten, and on a busy machine a little later. */
const OPEN_ANSWERS = 250;
/** Milliseconds. A service that hangs takes not even the question. */
const LONGEST_WAY = 3000;

export const askKeyring: AskKeyring = (isLocked) =>
  new Promise((done) => {
    const program = fileURLToPath(new URL('./ask-keyring.mjs', import.meta.url));
    // Its input ends with this process, and so does the question.
    const child = spawn(process.execPath, [program], { stdio: ['pipe', 'pipe', 'ignore'] });
    let stopWaiting = timers.after(LONGEST_WAY, isLocked);
    let text = '';
    child.stdout.on('data', (part) => {
      text += part;
      stopWaiting();
      stopWaiting = timers.after(OPEN_ANSWERS, isLocked);
    });
    child.once('error', () => done('refused'));
    child.once('close', (code) => {
      stopWaiting();
      const key = Buffer.from(text, 'base64');
      done(key.length === KEY_LENGTH ? key : code === MISSING ? 'missing' : 'refused');
    });
  });
