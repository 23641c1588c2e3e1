// Asks the desktop's keyring for the key to our secrets. With the word "ask", its owner may have to open it first, and it
// gets a key to keep if it has none. Then the answer may take hours, and no process can end while one of its threads waits
// for it: so this one is there for nothing else, and ends together with the app. Node reads JavaScript sooner than
// TypeScript, and the start waits for this.
import { randomBytes } from 'node:crypto';
import { setTimeout } from 'node:timers/promises';

/** Exit codes. With any other, nobody knows whether there is a key. */
const REFUSED = 3;
const NO_KEYRING = 4;
/** Milliseconds. On a busy machine, as right after a sign-in, the service misses the two seconds that it has. */
const PATIENCE = 20_000;

const [SERVICE, NAME] = ['Tivora', 'settings'];
const isKey = (text) => Buffer.from(text ?? '', 'base64').length === 32;

/** Nobody is asked for this: it fails where the keyring is locked. */
async function look({ findCredentialsAsync }) {
  const found = await findCredentialsAsync(SERVICE);
  return found.find(({ account }) => account === NAME)?.password;
}

async function ask({ AsyncEntry }) {
  // Without the option, the package would fall back on the kernel's memory, which is lost at every restart.
  const entry = new AsyncEntry(SERVICE, NAME, { linux: { store: 'secret-service' } });
  const known = await entry.getPassword();
  if (isKey(known)) return known;
  const key = randomBytes(32).toString('base64');
  await entry.setPassword(key);
  return key;
}

process.stdin.resume().once('end', () => process.kill(process.pid, 'SIGKILL'));
const find = process.argv[2] === 'ask' ? ask : look;
for (;;) {
  try {
    const key = await find(await import('@napi-rs/keyring'));
    if (!isKey(key)) process.exit(REFUSED);
    process.stdout.write(key, () => process.exit(0));
    break;
  } catch (error) {
    const problem = String(error);
    if (/Error\.IsLocked|Secret Service: (?:object locked|unlock prompt)/.test(problem)) process.exit(REFUSED);
    if (!problem.includes('Did not receive a reply') || performance.now() > PATIENCE) process.exit(NO_KEYRING);
    await setTimeout(100);
  }
}
