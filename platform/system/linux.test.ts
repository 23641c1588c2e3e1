import assert from 'node:assert/strict';
import { spawn, spawnSync } from 'node:child_process';
import { chmodSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { fileSecrets, keySecrets } from './key-secrets.ts';
import { linuxSystem, preferredLanguages } from './linux.ts';

const folder = mkdtempSync(join(tmpdir(), 'system-'));
after(() => rmSync(folder, { recursive: true, force: true }));
const skip = process.platform !== 'linux';
const here = (file: string) => JSON.stringify(new URL(file, import.meta.url).href);

/** Starts an "app" that prints what it is told, and gives its lines. */
function app(...args: string[]) {
  const script = `import { firstInstance } from ${here('./first-instance.ts')};
    const first = await firstInstance(${JSON.stringify(folder)}, ${JSON.stringify(args)}, (args) => console.log('got ' + args));
    console.log(first ? 'first' : 'later');
    if (first) setTimeout(() => {}, 20000);`;
  const child = spawn(process.execPath, ['--input-type=module', '-e', script], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  let text = '';
  child.stdout.on('data', (part) => {
    text += part;
  });
  const says = async (line: RegExp) => {
    for (let tries = 0; tries < 250 && !line.test(text); tries++) await new Promise((done) => setTimeout(done, 20));
    return line.test(text);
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
  // A killed app leaves nothing behind that keeps the next one from starting.
  first?.child.kill('SIGKILL');
  await new Promise((done) => first?.child.once('exit', done));
  const next = app();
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
  assert.throws(() => keySecrets(() => new Uint8Array(32)).unseal(sealed));
  const none = keySecrets(() => undefined);
  assert.equal(none.available(), false);
  assert.throws(() => none.seal('x'));
});

test('the desktop’s keyring keeps the key from one start to the next', { skip }, (t) => {
  if (spawnSync('which', ['dbus-run-session', 'gnome-keyring-daemon']).status !== 0) return t.skip('needs a keyring');
  const script = `import { keyringSecrets } from ${here('./key-secrets.ts')};
    const text = process.argv[2];
    const secrets = keyringSecrets();
    console.log(text ? secrets.unseal(Buffer.from(text, 'hex')) : Buffer.from(secrets.seal('geheim')).toString('hex'));`;
  writeFileSync(join(folder, 'keyring.mjs'), script);
  const node = `'${process.execPath}' '${join(folder, 'keyring.mjs')}'`;
  const session = `printf 'pw' | gnome-keyring-daemon --unlock --components=secrets >/dev/null; '${process.execPath}' '${join(folder, 'keyring.mjs')}' "$(${node})"`;
  const run = spawnSync('dbus-run-session', ['--', 'sh', '-c', session], {
    encoding: 'utf8',
    timeout: 20_000,
    env: { ...process.env, HOME: folder, XDG_DATA_HOME: folder, XDG_RUNTIME_DIR: folder },
  });
  assert.equal(run.stdout.trim().split('\n').at(-1), 'geheim', run.stderr);
});

test('a click on a notice comes back, and a missing notice service is told', { skip }, async () => {
  const fake = (script: string) => {
    writeFileSync(join(folder, 'notify-send'), `#!/bin/sh\n${script}\n`);
    chmodSync(join(folder, 'notify-send'), 0o755);
  };
  const path = process.env.PATH;
  process.env.PATH = `${folder}:${path}`;
  try {
    fake('sleep 0.4; echo default');
    let clicked = () => {};
    const click = new Promise<void>((done) => {
      clicked = done;
    });
    const notice = { title: '-n', body: 'Neu', silent: true };
    assert.equal(await linuxSystem().notify({ ...notice, onClick: clicked }), true);
    await click;
    fake('exit 1');
    assert.equal(await linuxSystem().notify({ ...notice, onClick: assert.fail }), false);
  } finally {
    process.env.PATH = path;
  }
});

test('languages, and starting with the desktop', { skip }, async () => {
  assert.deepEqual(preferredLanguages({ LANGUAGE: 'fr:de_DE', LANG: 'en_US.UTF-8' }), ['fr', 'de-DE', 'en-US']);
  assert.deepEqual(preferredLanguages({ LANG: 'C.UTF-8' }), []);
  const system = linuxSystem({ HOME: folder });
  await system.loginItem({ name: 'Tivora', on: true, args: ['--hidden'] });
  const file = join(folder, '.config/autostart/Tivora.desktop');
  assert.match(readFileSync(file, 'utf8'), /Exec=".*" ".*" "--hidden"\n/);
  await system.loginItem({ name: 'Tivora', on: false, args: [] });
  assert.throws(() => readFileSync(file));
});
