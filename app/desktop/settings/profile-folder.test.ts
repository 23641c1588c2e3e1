import assert from 'node:assert/strict';
import fs from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { afterEach, beforeEach, test } from 'node:test';
import { inspectLinuxProcess, inspectUnixProcess, type ProcessIdentity } from '../../../platform/system/processes.ts';
import type { System } from '../../../platform/system/system.ts';
import { chooseProfile } from '../startup/choose-profile.ts';
import { nativeDirectory, noOtherApp, runtimeDirectory } from './profile-folder.ts';
import { SETTINGS_LIMIT } from './settings-store.ts';

let appData = '';
beforeEach(() => {
  appData = fs.mkdtempSync(join(tmpdir(), 'appdata-'));
});
afterEach(() => fs.rmSync(appData, { recursive: true, force: true }));

const nobody = (): ProcessIdentity => ({ state: 'absent' });
function write(path: string, content: string | number = 'x'): void {
  const file = join(appData, path);
  fs.mkdirSync(join(file, '..'), { recursive: true });
  fs.writeFileSync(file, typeof content === 'number' ? Buffer.alloc(content, 'x') : content);
}
const chosen = () => runtimeDirectory(appData, nobody).directory.slice(appData.length + 1);

test('the folder that holds a profile is used where it lies', () => {
  assert.equal(chosen(), 'Tivora');
  write('Brennquist/settings.json', '{}');
  assert.equal(chosen(), 'Brennquist');
  fs.mkdirSync(join(appData, 'Tivora'));
  assert.equal(chosen(), 'Brennquist', 'an empty folder is no profile');
  write('Tivora/Local State', 10);
  write('Tivora/ShaderCache/a/b', 5);
  assert.equal(chosen(), 'Brennquist', 'nor are the caches of a start that broke off');
  write('Brennquist/settings.json', SETTINGS_LIMIT);
  assert.equal(chosen(), 'Brennquist', 'a large settings file is a healthy one');
  write('Tivora/Local State', 65_537);
  assert.throws(chosen, /Mehrere Profile vorhanden/);
  assert.ok(fs.existsSync(join(appData, 'Tivora/Local State')), 'and nothing is moved');
});

test('a large cache is no leftover, whatever lies before it', () => {
  write('Brennquist/settings.json', '{}');
  for (const part of ['a', 'b', 'c', 'd']) {
    const file = join(appData, 'Tivora/GPUPersistentCache', part);
    write(`Tivora/GPUPersistentCache/${part}`);
    fs.truncateSync(file, 16_777_216);
  }
  assert.equal(chosen(), 'Brennquist');
  write('Tivora/Local State');
  assert.throws(chosen, /Mehrere Profile vorhanden/);
});

test('links and folders that are none stop the start', () => {
  fs.symlinkSync(tmpdir(), join(appData, 'Tivora'));
  write('Brennquist/a');
  assert.throws(chosen, /kein gewöhnlicher Ordner/);
  assert.throws(() => runtimeDirectory('relative', nobody), /Profil-Basisordner/);
  fs.symlinkSync(tmpdir(), join(appData, 'Tivora-Profile-Recovery'));
  assert.throws(chosen, /Verknüpfung/);
});

test('a repair that runs, or broke off between two folders, keeps everybody out', () => {
  const startedAtUtc = '2026-12-22T20:00:00.1234567Z';
  const identity = { image: 'tivora.exe', startedAtUtc };
  const lock = { pid: 7, identity, token: '0'.repeat(36), phase: 'copying' };
  const put = (change: object) => write('Tivora-Profile-Recovery/active.json', JSON.stringify({ ...lock, ...change }));
  const start = (owner: ProcessIdentity) => () => runtimeDirectory(appData, () => owner);
  const running = /läuft oder wurde unterbrochen/;

  put({});
  start({ state: 'absent' })();
  start({ state: 'running', image: 'other.exe', startedAtUtc: startedAtUtc.replace('20:', '21:') })();
  start({ state: 'unknown', image: 'other.exe' })();
  assert.throws(start({ state: 'running', image: 'renamed.exe', startedAtUtc }), running);
  assert.throws(start({ state: 'unknown', image: 'tivora.exe' }), /nicht ausgeschlossen/);
  put({ phase: 'switching' });
  assert.throws(start({ state: 'absent' }), running);
  put({ pid: 0 });
  assert.throws(start({ state: 'absent' }), /Reparaturstatus ist unklar/);
});

test('a start opens what it was told to, and never the own profiles in place of a preview', async () => {
  const system = { folders: () => ({ appData }) } as System;
  const choose = async (environment: NodeJS.ProcessEnv, repairProfile = false) => {
    const choice = await chooseProfile(system, { repairProfile }, environment);
    return [choice.kind, choice.kind === 'profile' ? choice.dataDir : choice.reason];
  };
  assert.deepEqual(await choose({}), ['profile', join(appData, 'Tivora')]);
  assert.deepEqual(await choose({}, true), ['repair', 'Die Reparatur wurde ausdrücklich geöffnet.']);
  assert.deepEqual(await choose({ BRENNQUIST_DATA_DIR: 'elsewhere' }, true), ['profile', resolve('elsewhere')]);
  const preview = { TIVORA_NATIVE_PREVIEW: '1', TIVORA_PREVIEW_ACCESS: join(appData, 'none') };
  assert.deepEqual(await choose(preview, true), ['failed', 'Ungültiger Vorschau-Zugang.']);
  write('Tivora/settings.json');
  write('Brennquist/settings.json');
  assert.equal((await choose({}))[0], 'repair');
});

test('the browsers’ host finds the profile that a start would use', () => {
  write('Brennquist/settings.json', '{}');
  const find = (fixed?: string, ignoreCase = true) => nativeDirectory(appData, fixed, nobody, ignoreCase);
  assert.equal(find(), join(appData, 'Brennquist'));
  assert.equal(find(join(appData, 'tivora')), join(appData, 'Brennquist'));
  assert.equal(find(join(appData, 'Vorschau')), join(appData, 'Vorschau'));
  assert.throws(() => find('relative'), /Native-Profil/);
});

test('other apps are told apart by their number', () => {
  const running = [
    { image: 'TIVORA.EXE', pid: 7 },
    { image: 'other.exe', pid: 8 },
  ];
  const check =
    (pid: number, ignorePids: number[] = []) =>
    () =>
      noOtherApp(() => running, { platform: 'win32', pid, ignorePids });
  assert.equal(check(7)() && check(1, [7])(), true);
  assert.throws(check(1), /andere Tivora-Instanz/);
  assert.throws(() => noOtherApp(() => running, { platform: 'linux' }), /Betriebssystem/);
});

test('a living process tells when it began', { skip: process.platform === 'win32' }, () => {
  // Linux has `ps`, too.
  const ways = process.platform === 'linux' ? [inspectLinuxProcess, inspectUnixProcess] : [inspectUnixProcess];
  for (const inspect of ways) {
    const own = inspect(process.pid);
    assert.ok(own.state === 'running' && own.image && /\.\d{7}Z$/.test(own.startedAtUtc));
    assert.ok(Math.abs(Date.parse(own.startedAtUtc) - performance.timeOrigin) < 2000);
    assert.equal(inspect(2 ** 30).state, 'absent');
  }
  if (process.platform === 'linux')
    assert.deepEqual(inspectLinuxProcess(process.pid), inspectLinuxProcess(process.pid));
});
