import assert from 'node:assert/strict';
import fs from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, test } from 'node:test';
import { nativeTranslator } from '../startup/native-ui-language.ts';
import { clearPartial, inspect, noPayload, record } from './app-repair.ts';
import type { UpdateItem } from './release-feed.ts';
import { createRepairRequests, type RepairParts } from './repair-requests.ts';
import { createStaging, type StagePartsOfRun } from './stage-update.ts';
import { newRun } from './update-run.ts';

let root = '';
beforeEach(() => {
  root = fs.mkdtempSync(join(tmpdir(), 'repair-'));
});
afterEach(() => fs.rmSync(root, { recursive: true, force: true }));

const write = (name: string, content: string | object = 'x') => {
  fs.mkdirSync(join(root, 'updates'), { recursive: true });
  fs.writeFileSync(join(root, 'updates', name), typeof content === 'string' ? content : JSON.stringify(content));
};
const look = (failure?: object) => inspect({ root, worker: '', version: '1.9.0', build: 5, failure: failure as never });
const partial = (version: string) => `Tivora-Setup-${version}.exe.${'a'.repeat(64)}.part`;
const handoff = (digit: string) => `handoff-${digit.repeat(36)}.json`;

test('an inspection tells what lies there, and believes only what fits', () => {
  const { partialDownloads, inventoryComplete, lastReceipt, failure, helper } = look();
  assert.deepEqual(
    [partialDownloads, inventoryComplete, lastReceipt, failure, helper],
    [0, true, null, null, 'unavailable'],
  );
  write(partial('1.9.1'));
  write(partial('1.9'));
  const receipt = { schema: 1, parentId: 7, at: '2026-12-22T20:00:00.1234567Z', phase: 'failed', stage: 'Big' };
  write(handoff('1'), '{');
  write(handoff('2'), { ...receipt, at: '2026-12-23T20:00:00.0000000Z', phase: 'dreaming' });
  write(handoff('3'), { ...receipt, at: '2026-12-21T20:00:00.0000000Z', stage: 'wait-parent' });
  write(handoff('4'), receipt);
  const report = look({ build: 6, code: 'PLAIN', failedPhase: 'Odd' });
  assert.equal(report.partialDownloads, 1);
  const { at, phase } = receipt;
  assert.deepEqual(report.lastReceipt, { phase, stage: 'unknown', at, worker: 'powershell-v1' });
  assert.deepEqual(report.failure, { build: 6, code: 'UPDATE_PREPARATION_FAILED', phase: 'unknown' });
});

test('only downloads that broke off are removed, and none where too much lies about', () => {
  write(partial('1.9.1'), 'four');
  write('Tivora-Setup-1.9.1.exe');
  assert.deepEqual(clearPartial(root), { removed: 1, bytes: 4 });
  assert.deepEqual(fs.readdirSync(join(root, 'updates')), ['Tivora-Setup-1.9.1.exe']);
  write(partial('1.9.1'));
  for (let name = 0; name < 400; name++) write(`other-${name}`);
  assert.throws(() => clearPartial(root), /Zu viele/);
  assert.equal(look().inventoryComplete, false);
  assert.ok(fs.existsSync(join(root, 'updates', partial('1.9.1'))));
});

test('the record keeps the newest 32 repairs, and is never taken from elsewhere', () => {
  for (let build = 1; build <= 33; build++) record(root, { operation: 'prepare', ok: true, build, code: 'PLAIN' });
  const file = join(root, 'updates/repair-events.json');
  const { events } = JSON.parse(fs.readFileSync(file, 'utf8'));
  assert.deepEqual([events.length, events[0].build, events[31].build, events[0].code], [32, 2, 33, undefined]);
  fs.writeFileSync(file, 'x'.repeat(32_769));
  assert.throws(() => record(root, { operation: 'retry', ok: false }), /nicht sicher lesbar/);
  fs.rmSync(join(root, 'updates'), { recursive: true });
  fs.writeFileSync(join(root, 'updates'), '');
  assert.throws(look, /nicht sicher zugänglich/);
});

test('somebody who wants to install an update that doesn’t exist hears so', async () => {
  const run = newRun();
  const feed: (UpdateItem | undefined)[] = [undefined, { build: 2 } as UpdateItem];
  const requests = createRepairRequests({
    run,
    root,
    t: nativeTranslator(() => 'de'),
    isQuitting: () => false,
    async findUpdate() {
      run.known = feed.shift();
      return { ok: true };
    },
    install: () => ({ ok: true, message: `installs ${run.known?.build}` }),
  } as Partial<RepairParts> as RepairParts);
  const ask = () => requests['retry-update'].run(undefined, 'main');
  assert.match(String(Object.values(await ask())), /^true,Es gibt keine neuere/);
  assert.deepEqual(await ask(), { ok: true, message: 'installs 2' });
});

test('an update is ready only while its installer is there, or comes again', async () => {
  const known = { build: 2, version: '1.9.2', sha256: 'ab'.repeat(32) } as UpdateItem;
  const run = { ...newRun(), known, staged: { ...known, file: '/gone.exe' } };
  const automatic = { pending: () => undefined, defer: () => {}, failure: () => undefined, deferral: () => undefined };
  const parts = {
    run,
    root,
    t: nativeTranslator(() => 'de'),
    automatic,
    clock: { now: Date.now, every: () => () => {} },
    isQuitting: () => false,
    push: () => {},
    findUpdate: async () => ({ ok: true }),
    download: () => Promise.reject(new Error('no line')),
  } as unknown as RepairParts & StagePartsOfRun;
  const requests = createRepairRequests({ ...parts, staging: createStaging(run, parts) });
  const reply = await requests['prepare-repair'].run(undefined, 'main');
  assert.match(JSON.stringify(reply), /konnte noch nicht vollständig geprüft/);
});

test('an interface is taken back only when nothing half-written goes with the Control Room', async () => {
  let written = true;
  const done: string[] = [];
  const requests = createRepairRequests({
    run: newRun(),
    root,
    t: nativeTranslator(() => 'de'),
    isQuitting: () => false,
    ask: async () => 0,
    mayRestart: async () => !written,
    restoreInterface: () => done.push('restore') > 0,
    saveAll: async () => () => {},
    restart: () => void done.push('restart'),
  } as Partial<RepairParts> as RepairParts);
  const ask = () => requests['restore-interface'].run(undefined, 'main');
  assert.match(JSON.stringify(await ask()), /Im Control Room steht noch/);
  assert.deepEqual(done, []);
  written = false;
  assert.equal((await ask()).ok, true);
  assert.deepEqual(done, ['restore', 'restart']);
});

test('a request that carries anything is another one', () => {
  const values = [undefined, null, {}, [], '', 0, { force: true }];
  assert.deepEqual(values.map(noPayload), [true, true, true, false, false, false, false]);
});
