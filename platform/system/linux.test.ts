import assert from 'node:assert/strict';
import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import net from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { until, writtenIn } from '../../tests/waiting.ts';
import { desktopSecrets, headlessSecrets } from './desktop-secrets.ts';
import { fileSecrets, keyringSecrets } from './key-secrets.ts';
import type { KeyringAnswer } from './keyring.ts';
import { linuxSystem, preferredLanguages } from './linux.ts';
import { outsideAddress } from './outside-address.ts';
import { createResume } from './resume.ts';

const folder = mkdtempSync(join(tmpdir(), 'system-'));
/** Apps live longer than a busy machine needs for the test. Those that it leaves behind when it fails end here. */
const started: ChildProcess[] = [];
after(() => {
  for (const child of started) child.kill();
  rmSync(folder, { recursive: true, force: true });
});
const skip = process.platform !== 'linux';
const here = (file: string) => JSON.stringify(new URL(file, import.meta.url).href);

const runtime = join(folder, 'run');
mkdirSync(runtime, { mode: 0o700 });

/** Starts an "app" that prints what it is told, and gives its lines. */
function app(...args: string[]) {
  const script = `import { linuxSystem } from ${here('./linux.ts')};
    const first = await linuxSystem().firstInstance(${JSON.stringify(folder)}, ${JSON.stringify(args)}, (args) => {
      console.log('got ' + args);
      return args[0] !== 'once more';
    });
    console.log(first ? 'first' : 'later');
    if (first) setTimeout(() => {}, 300_000);`;
  const child = spawn(process.execPath, ['--input-type=module', '-e', script], {
    stdio: ['ignore', 'pipe', 'inherit'],
    env: { ...process.env, XDG_RUNTIME_DIR: runtime },
  });
  started.push(child);
  let text = '';
  child.stdout.on('data', (part) => {
    text += part;
  });
  const says = async (line: RegExp) => {
    await until(() => line.test(text));
    return true;
  };
  return { child, says, text: () => text };
}

test('of many starts at the same moment one is first and hears from all others', { skip }, async () => {
  const apps = Array.from({ length: 6 }, (_, n) => app(`tivora:${n}`));
  await Promise.all(apps.map(async ({ says }) => assert.ok(await says(/first|later/))));
  const firsts = apps.filter(({ text }) => text().includes('first'));
  assert.equal(firsts.length, 1);
  const [first] = firsts;
  for (const [n, other] of apps.entries())
    if (other !== first) assert.ok(await first?.says(new RegExp(`got tivora:${n}`)));
  // Other programs may knock at the first app's address, too: it goes on listening.
  const socket = net.connect(join(runtime, readdirSync(runtime)[0] ?? ''), () => socket.write('nonsense\n'));
  await new Promise((done) => socket.once('close', done));
  const later = app('still here');
  assert.ok(await first?.says(/got still here/));
  later.child.kill();
  // A first app that is about to end doesn't take the arguments: the next one waits, and takes its place.
  const next = app('once more');
  assert.ok(await first?.says(/got once more/));
  // A killed app leaves nothing behind that keeps the next one from starting.
  first?.child.kill('SIGKILL');
  await new Promise((done) => first?.child.once('exit', done));
  assert.ok(await next.says(/first/));
  next.child.kill();
});

test('secrets open only with their own key, and unchanged', () => {
  const secrets = fileSecrets(folder);
  const sealed = secrets.seal('Straße');
  assert.equal(fileSecrets(folder).unseal(sealed), 'Straße');
  assert.equal(statSync(join(folder, 'secret.key')).mode & 0o777, 0o600);
  const changed = Uint8Array.from(sealed);
  changed[20] = (changed[20] ?? 0) ^ 1;
  assert.throws(() => secrets.unseal(changed));
  const other = fileSecrets(mkdtempSync(join(folder, 'profile-')));
  assert.throws(() => other.unseal(sealed));
  other.seal('x');
  assert.throws(() => other.unseal(sealed));
});

/** A locked keyring, whose owner answers one question after the other. It counts them. */
function keyringThatSays(...answers: KeyringAnswer[]) {
  const asked = { times: 0 };
  const keyring = keyringSecrets(async (how) =>
    how === 'look' ? 'refused' : (answers[asked.times++] ?? assert.fail('asked once too often')),
  );
  return Object.assign(keyring, { asked });
}

test('whoever refuses to open their keyring is asked again only when they sign in', async () => {
  const secrets = keyringThatSays('refused', randomBytes(32));
  await Promise.all([secrets.open(), secrets.open(true)]);
  await secrets.open();
  assert.deepEqual([secrets.asked.times, secrets.available(), secrets.locked], [1, false, true]);
  assert.throws(() => secrets.seal('x'));
  await Promise.all([secrets.open(true), secrets.open(true)]);
  await secrets.open(true);
  assert.deepEqual([secrets.asked.times, secrets.available(), secrets.locked], [2, true, false]);
});

test('a profile keeps its secrets where it began: in the keyring, or without one in a file', async () => {
  const key = randomBytes(32);
  /** Starts the app, which reads what it has sealed before it seals anything. */
  const open = async (dataDir: string, answer: KeyringAnswer, sealed?: Uint8Array) => {
    const secrets = desktopSecrets(dataDir, keyringThatSays(answer));
    await secrets.open();
    let text: string | undefined;
    try {
      text = sealed && secrets.unseal(sealed);
    } catch {
      // It is locked away.
    }
    return { text, secrets, state: [secrets.kept, secrets.available(), secrets.locked] };
  };
  const profile = () => mkdtempSync(join(folder, 'profile-'));

  const without = profile();
  const inFile = (await open(without, 'missing')).secrets.seal('geheim');
  const later = await open(without, key, inFile);
  assert.deepEqual(
    [later.text, later.state],
    ['geheim', ['file', true, false]],
    'one that comes later changes nothing',
  );

  const withOne = profile();
  const inKeyring = (await open(withOne, key)).secrets.seal('geheim');
  const locked = ['system', false, true];
  for (const isOlder of [false, true]) {
    // Older versions noted nowhere where the key is.
    if (isOlder) rmSync(join(withOne, 'secret.place'));
    for (const answer of ['refused', 'missing'] as const)
      assert.deepEqual((await open(withOne, answer, inKeyring)).state, locked, `${answer}: no second key`);
  }
  const headless = headlessSecrets(withOne).seal('ohne Schirm');
  const back = await open(withOne, key, inKeyring);
  assert.deepEqual([back.text, back.secrets.unseal(headless)], ['geheim', 'ohne Schirm']);
  assert.equal(headlessSecrets(withOne).locked, true);

  // The keyring was there, and its owner had never made it: nothing can have been sealed by it.
  const unmade = profile();
  writeFileSync(join(unmade, 'secret.place'), 'keyring');
  assert.deepEqual((await open(unmade, 'missing')).state, ['file', true, false]);
});

test('the desktop’s keyring keeps the key from one start to the next', { skip }, (t) => {
  if (spawnSync('which', ['dbus-run-session', 'gnome-keyring-daemon']).status !== 0) return t.skip('needs a keyring');
  const script = `import { askKeyring } from ${here('./keyring.ts')};
    for (const how of process.argv.slice(2)) {
      const answer = await askKeyring(how);
      console.log(typeof answer === 'string' ? answer : Buffer.from(answer).toString('hex'));
    }`;
  writeFileSync(join(folder, 'keyring.mjs'), script);
  const ask = `'${process.execPath}' '${join(folder, 'keyring.mjs')}'`;
  const unlock = "printf 'pw' | gnome-keyring-daemon --unlock --components=secrets >/dev/null";
  const run = (command: string) =>
    spawnSync('dbus-run-session', ['--', 'sh', '-c', command], {
      encoding: 'utf8',
      timeout: 20_000,
      env: { ...process.env, DISPLAY: '', HOME: folder, XDG_DATA_HOME: folder, XDG_RUNTIME_DIR: folder },
    });
  assert.equal(run(`${ask} ask`).stdout.trim(), 'missing', 'its owner has never made one');
  const { stdout, stderr } = run(`${unlock}; ${ask} look ask ask look`);
  const [none, made, again, seen] = stdout.trim().split('\n').slice(-4);
  assert.match(made ?? '', /^[0-9a-f]{64}$/, stderr);
  assert.deepEqual([none, again, seen], ['refused', made, made]);
  assert.equal(run(`${ask} look ask`).stdout.trim(), 'refused\nrefused', 'without a screen, nobody can open it');
});

test('a click on a notice comes back, and a missing notice service is told', { skip }, async () => {
  const programs = mkdtempSync(join(folder, 'bin-'));
  const { notify } = linuxSystem({ ...process.env, PATH: `${programs}:${process.env.PATH}` });
  const fake = (script: string) =>
    writeFileSync(join(programs, 'notify-send'), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  const notice = { title: '-n', body: '<b> & \\n', silent: true, onClick: assert.fail };

  fake(`printf '%s|' "$@" >'${programs}/args'; sleep 0.4; echo default`);
  await new Promise<void>((clicked) => void notify({ ...notice, onClick: clicked }));
  assert.match(readFileSync(join(programs, 'args'), 'utf8'), /\|--\|-n\|&lt;b> &amp; \\\\n\|$/);

  fake(`trap 'touch ${programs}/withdrawn; exit' INT; while :; do sleep 0.02; done`);
  const withdraw = await notify(notice);
  withdraw?.();
  await until(() => existsSync(join(programs, 'withdrawn')));

  fake('exit 1');
  assert.equal(await notify(notice), undefined);
});

test('links of our own start the program that asked for them', { skip }, async (t) => {
  if (spawnSync('which', ['gio', 'xdg-mime']).status !== 0) return t.skip('needs a desktop’s programs');
  const home = mkdtempSync(join(folder, 'Zu Hause $HOME 100% '));
  const program = join(home, 'app.mjs');
  const got = join(home, 'got');
  writeFileSync(
    program,
    `import { linuxSystem } from ${here('./linux.ts')};
    import { writeFileSync } from 'node:fs';
    if (process.argv.length > 2) writeFileSync(${JSON.stringify(got)}, JSON.stringify(process.argv.slice(2)));
    else await linuxSystem().handleLinks('tivora-test', 'Tivora');`,
  );
  const env = { PATH: process.env.PATH, HOME: home, XDG_CONFIG_HOME: '', XDG_DATA_HOME: '' };
  assert.equal(spawnSync(process.execPath, [program], { env, encoding: 'utf8' }).stderr, '');
  spawnSync('gio', ['open', 'tivora-test://a?b=c&d=%20'], { env, timeout: 10_000 });
  assert.deepEqual(JSON.parse(await writtenIn(got)), ['--', 'tivora-test://a?b=c&d=%20']);
});

test('a beat that comes much too late tells that the machine slept, once', (t) => {
  t.mock.timers.enable({ apis: ['setInterval'] });
  let now = 0;
  let woke = 0;
  const resume = createResume(() => now);
  const off = resume.on(() => void woke++);
  const beatAfter = (milliseconds: number) => {
    now += milliseconds;
    t.mock.timers.tick(5000);
    return woke;
  };
  assert.deepEqual([5000, 3_600_000, 5000].map(beatAfter), [0, 1, 1]);
  // When the system itself tells of waking, the late beat of the clock doesn't tell it again.
  now += 60_000;
  resume.woke();
  assert.equal(beatAfter(5000), 2);
  off();
  assert.equal(beatAfter(60_000), 2);
});

test('only addresses for the outside are opened', () => {
  for (const bad of ['/usr/bin/env', 'file:///etc/passwd', 'C:\\Windows\\notepad.exe', 'javascript:1', '-h'])
    assert.throws(() => outsideAddress(bad));
  assert.equal(outsideAddress('ms-settings:notifications'), 'ms-settings:notifications');
});

test('languages, folders, and starting with the desktop', { skip }, async () => {
  assert.deepEqual(preferredLanguages({ LANGUAGE: 'fr:de_DE', LANG: 'en_US.UTF-8' }), ['fr', 'de-DE', 'en-US']);
  assert.deepEqual(preferredLanguages({ LANG: 'C.UTF-8' }), []);
  const system = linuxSystem({ HOME: folder });
  await system.loginItem({ name: 'Tivora', on: true, args: ['--hidden'] });
  const file = join(folder, '.config/autostart/Tivora.desktop');
  assert.match(readFileSync(file, 'utf8'), /Exec=.+ --hidden\n/);
  await system.loginItem({ name: 'Tivora', on: false, args: [] });
  assert.throws(() => readFileSync(file));
  writeFileSync(join(folder, '.config/user-dirs.dirs'), 'XDG_DOWNLOAD_DIR="$HOME/Téléchargements"\n');
  assert.equal(system.folders().downloads, join(folder, 'Téléchargements'));
});
