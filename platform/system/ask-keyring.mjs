// Asks the desktop's keyring for the key to our secrets, or gives it one to keep. The answer comes only when somebody has
// opened the keyring, and no process can end while one of its threads waits for that: so this one is there for nothing
// else, and ends together with the app. Node reads JavaScript sooner than TypeScript, and the start waits for this.
import { randomBytes } from 'node:crypto';
import { setTimeout } from 'node:timers/promises';

/** Exit codes. With any other, nobody knows whether there is a key. */
const REFUSED = 3;
const NO_KEYRING = 4;
/** Milliseconds. On a busy machine, as right after a sign-in, the service misses the two seconds that it has. */
const PATIENCE = 60_000;

async function ask() {
  const { AsyncEntry } = await import('@napi-rs/keyring');
  // Without the option, the package would fall back on the kernel's memory, which is lost at every restart.
  const entry = new AsyncEntry('Tivora', 'settings', { linux: { store: 'secret-service' } });
  // From here on, an open keyring needs but a moment.
  process.stdout.write('\n');
  const known = await entry.getPassword();
  if (Buffer.from(known ?? '', 'base64').length === 32) return known;
  const key = randomBytes(32).toString('base64');
  await entry.setPassword(key);
  return key;
}

process.stdin.resume().once('end', () => process.kill(process.pid, 'SIGKILL'));
for (;;) {
  try {
    const key = await ask();
    process.stdout.write(key, () => process.exit(0));
    break;
  } catch (error) {
    const problem = String(error);
    if (/Secret Service: (?:object locked|unlock prompt)/.test(problem)) process.exit(REFUSED);
    if (!problem.includes('Did not receive a reply') || performance.now() > PATIENCE) process.exit(NO_KEYRING);
    await setTimeout(100);
  }
}
