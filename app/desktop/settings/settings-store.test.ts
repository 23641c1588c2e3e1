import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import fs from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, test } from 'node:test';
import { read, SETTINGS_LIMIT, write } from './settings-store.ts';

let folder = '';
let file = '';
beforeEach(() => {
  folder = fs.mkdtempSync(join(tmpdir(), 'settings-'));
  file = join(folder, 'settings.json');
});
afterEach(() => fs.rmSync(folder, { recursive: true, force: true }));

const json = (name: string) => JSON.parse(fs.readFileSync(join(folder, name), 'utf8'));
const HELP = /Tivora hat kein Profil zurückgesetzt/;

test('the first start has nothing, and each save keeps the content before it', () => {
  assert.deepEqual(read(file), {});
  write(file, { n: 1 });
  assert.deepEqual(fs.readdirSync(folder), ['settings.json']);
  write(file, { n: 2 });
  assert.deepEqual([json('settings.json'), json('settings.json.last-good')], [{ n: 2 }, { n: 1 }]);
  fs.rmSync(file);
  assert.deepEqual(read(file), { n: 1 });
});

test('a damaged file is read from its last good copy, and kept aside once', () => {
  write(file, { n: 1 });
  write(file, { n: 2 });
  fs.writeFileSync(file, '{"n": ');
  assert.deepEqual(read(file), { n: 1 });
  write(file, { n: 3 });
  fs.writeFileSync(file, '{"n": ');
  write(file, { n: 3 });
  const aside = fs.readdirSync(folder).filter((name) => name.startsWith('settings.json.unreadable-'));
  assert.deepEqual(
    aside.map((name) => fs.readFileSync(join(folder, name), 'utf8')),
    ['{"n": '],
  );
  assert.deepEqual([read(file), json('settings.json.last-good')], [{ n: 3 }, { n: 1 }]);
});

test('what can’t be read safely is never reset', () => {
  fs.writeFileSync(file, '[]');
  assert.throws(() => read(file), HELP);
  assert.equal(fs.readFileSync(file, 'utf8'), '[]');

  const other = join(folder, 'elsewhere');
  fs.writeFileSync(other, '{}');
  fs.rmSync(file);
  fs.symlinkSync(other, file);
  assert.throws(() => read(file), HELP);
  assert.throws(() => write(file, { n: 1 }), /kein sicher lesbarer Datensatz/);
  assert.equal(fs.readFileSync(other, 'utf8'), '{}');
});

test('settings above the limit fail before any file is touched', () => {
  write(file, { n: 1 });
  assert.throws(() => write(file, { text: 'x'.repeat(SETTINGS_LIMIT) }), {
    message: 'Die Einstellungen sind zu groß.',
  });
  assert.deepEqual([read(file), fs.readdirSync(folder).length], [{ n: 1 }, 1]);
});

test('killed at any moment while it writes, the next start reads whole settings', async () => {
  const store = new URL('./settings-store.ts', import.meta.url).href;
  const loop = `import { write } from ${JSON.stringify(store)};
    for (let n = 1; ; n++) write(${JSON.stringify(file)}, { n, same: n, filler: 'x'.repeat(200_000) });`;
  for (let kill = 0; kill < 20; kill++) {
    const child = spawn(process.execPath, ['--input-type=module-typescript', '--eval', loop], { stdio: 'ignore' });
    const ended = new Promise((done) => child.once('exit', done));
    const before = read(file).n;
    // Windows doesn't replace a file that somebody reads: who asks without pause keeps the writer from writing.
    // One that gave up because of that has left whole settings too.
    while (child.exitCode === null && read(file).n === before) await new Promise((done) => setTimeout(done, 10));
    await new Promise((done) => setTimeout(done, Math.random() * 10));
    child.kill('SIGKILL');
    await ended;
    const { n, same } = read(file);
    assert.ok(Number(n) > 0 && n === same);
  }
});
