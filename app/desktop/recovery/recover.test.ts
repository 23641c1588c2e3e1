import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import fs from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, test } from 'node:test';
import { fileURLToPath } from 'node:url';
import { changes, killAt, killAtEachStep } from '../../../platform/files/killed-writer.ts';
import { type Writing, writing } from '../../../platform/files/safe-write.ts';
import type { ProcessIdentity } from '../../../platform/system/processes.ts';
import type { CatalogueItem } from '../../shared/recovery/repair-window.ts';
import { runtimeDirectory } from '../settings/profile-folder.ts';
import { readLock } from '../settings/recovery-lock.ts';
import { readSettings } from '../settings/settings-store.ts';
import { catalogue } from './catalogue.ts';
import { hashTree } from './profile-tree.ts';
import { type RecoverOptions, recover } from './recover.ts';

let folder = '';
beforeEach(() => {
  folder = fs.mkdtempSync(join(tmpdir(), 'recover-'));
});
afterEach(() => fs.rmSync(folder, { recursive: true, force: true }));

const PROFILES = {
  Tivora: { 'settings.json': '{"name":"Mira"}', 'drafts/a': 'Half a sentence' },
  Brennquist: { 'settings.json': '{"name":"Old"}', 'keys/deep/k': '\0\x01', 'keys-b': '' },
};
type Profile = keyof typeof PROFILES;

function write(base: string, files: Readonly<Record<string, string>>): void {
  for (const [path, content] of Object.entries(files)) {
    fs.mkdirSync(join(base, path, '..'), { recursive: true });
    fs.writeFileSync(join(base, path), content);
  }
}
function lay(...profiles: readonly Profile[]): string {
  const base = fs.mkdtempSync(join(folder, 'base-'));
  for (const profile of profiles) write(join(base, profile), PROFILES[profile]);
  return base;
}

/** Each run is a process of its own: the number may come back, the time of its start doesn't. */
let started = 0;
function anotherProcess(): (pid: number) => ProcessIdentity {
  const startedAtUtc = `2026-12-22T20:00:00.${String(++started).padStart(7, '0')}Z`;
  return () => ({ state: 'running', image: 'tivora.exe', startedAtUtc });
}
/** The disk itself has nothing to do with who is killed when. */
const quick = (io: Writing): Writing => ({ ...io, fsyncSync() {} });
const run = (appData: string, choice: string, io: Writing = writing, more: Partial<RecoverOptions> = {}) =>
  recover(
    { appData, choice, canMigrate: () => true, secure() {}, context() {}, inspect: anotherProcess(), ...more },
    quick(io),
  );

const digestOf = ({ directory }: CatalogueItem) => hashTree(directory).sha256;
/** What a user can still choose, by its bytes. */
const offered = (base: string) => new Map(catalogue(base).items.map((item) => [digestOf(item), item.id]));

/** No profile is gone or out of reach, nobody begins anew, and the repair goes through. */
function checkAndRepair(base: string, all: readonly string[], wanted: string): void {
  const choices = offered(base);
  for (const digest of all) assert.ok(choices.has(digest), 'every profile can still be chosen, byte for byte');
  let start: string | undefined;
  try {
    start = runtimeDirectory(base, anotherProcess()).directory;
  } catch {}
  if (start) assert.ok(all.includes(hashTree(start).sha256), 'a start finds a whole profile');
  assert.equal(run(base, choices.get(wanted) ?? '').sha256, wanted);
  const { directory } = runtimeDirectory(base, anotherProcess());
  assert.equal(hashTree(directory).sha256, wanted);
  const kept = offered(base);
  for (const digest of all) assert.ok(kept.has(digest));
  assert.deepEqual(
    fs.readdirSync(base).filter((name) => name.startsWith('Tivora-Recovery-')),
    [],
  );
}

interface Scene {
  readonly base: string;
  readonly choice: string;
  readonly all: readonly string[];
}
const SCENES: Readonly<Record<string, () => Scene>> = {
  'with one profile'() {
    const base = lay('Brennquist');
    return { base, choice: 'legacy', all: [...offered(base).keys()] };
  },
  'with two profiles'() {
    const base = lay('Tivora', 'Brennquist');
    return { base, choice: 'current', all: [...offered(base).keys()] };
  },
  'with a backup'() {
    const base = lay('Tivora', 'Brennquist');
    const all = [...offered(base).keys()];
    run(base, 'current');
    const choice = offered(base).get(all[1] ?? '') ?? '';
    return { base, choice, all };
  },
};

for (const [name, lay] of Object.entries(SCENES)) {
  test(`cut off at any step ${name}, everything is there, and the next run succeeds`, () => {
    let scene = lay();
    const wanted = digestOf(catalogue(scene.base).items.find(({ id }) => id === scene.choice) as CatalogueItem);
    const steps = killAtEachStep(
      (io) => void run(scene.base, scene.choice, io),
      () => {
        checkAndRepair(scene.base, scene.all, wanted);
        fs.rmSync(scene.base, { recursive: true });
        scene = lay();
      },
      changes,
    );
    assert.ok(steps > 20, `${steps} steps`);
  });
}

test('a run that follows one that was cut off between two folders may be cut off as well', () => {
  const broken = (step: number) => {
    const scene = (SCENES['with two profiles'] as () => Scene)();
    return { ...scene, lived: killAt(step, (io) => void run(scene.base, scene.choice, io), changes) };
  };
  const seen = new Set<string>();
  for (let step = 1, scene = broken(step); !scene.lived; scene = broken(++step)) {
    const lock = readLock(scene.base);
    const left = fs.readdirSync(scene.base).filter((name) => name in PROFILES);
    if (lock === undefined || lock === 'unclear' || lock.phase === 'copying' || seen.has(left.join())) continue;
    seen.add(left.join());
    const [wanted = ''] = scene.all;
    killAtEachStep(
      (io) => void run(scene.base, offered(scene.base).get(wanted) ?? '', io),
      () => {
        checkAndRepair(scene.base, scene.all, wanted);
        scene = broken(step);
      },
      changes,
    );
  }
  assert.deepEqual([...seen], ['Brennquist,Tivora', 'Brennquist', '', 'Tivora']);
});

test('a disk that is full at any write costs nothing but the attempt', () => {
  for (let room = 0, full = true; full; room++) {
    const scene = (SCENES['with two profiles'] as () => Scene)();
    let left = room;
    full = false;
    const io: Writing = { ...writing };
    for (const name of ['openSync', 'writeSync', 'mkdirSync'] as const) {
      const real = writing[name] as (...values: unknown[]) => unknown;
      const takesRoom = (values: unknown[]) => name !== 'openSync' || values[1] === 'wx';
      Object.assign(io, {
        [name](...values: unknown[]) {
          if (!takesRoom(values) || left-- > 0) return real(...values);
          full = true;
          throw Object.assign(new Error('no space'), { code: 'ENOSPC' });
        },
      });
    }
    try {
      run(scene.base, scene.choice, io);
    } catch {}
    checkAndRepair(scene.base, scene.all, scene.all[0] ?? '');
  }
});

test('killed for good between two steps, in a process of its own', async () => {
  const killed = fileURLToPath(new URL('killed-recovery.ts', import.meta.url));
  const cutAt = async (step: number): Promise<boolean> => {
    const { base, all, choice } = (SCENES['with two profiles'] as () => Scene)();
    const child = spawn(process.execPath, [killed, base, choice, String(step)], { stdio: 'inherit' });
    const [code] = await once(child, 'exit');
    checkAndRepair(base, all, all[0] ?? '');
    return code === 0;
  };
  // The steps that change a name: all before and between them only add files that nobody reads yet.
  for (let step = 1, lived = false; !lived; step += 4) {
    lived = (await Promise.all([0, 1, 2, 3].map((more) => cutAt(step + more)))).includes(true);
  }
});

test('a repair that fails early leaves the profiles of the one before it within reach', () => {
  const { base, all, choice } = (SCENES['with two profiles'] as () => Scene)();
  const blocked = () => assert.throws(() => runtimeDirectory(base, anotherProcess()), /läuft oder wurde unterbrochen/);
  // Both folders have moved, and the new one never came.
  const io = { ...writing };
  io.renameSync = (from, to) => {
    if (String(to).endsWith('Tivora') || String(from).includes('originals')) throw new Error('held');
    writing.renameSync(from, to);
  };
  const inspect = anotherProcess();
  assert.throws(() => run(base, choice, io, { inspect }), /Übernahme unterbrochen/);
  blocked();
  const backup = offered(base).get(all[0] ?? '') ?? '';
  assert.throws(() => run(base, backup, writing, { freeBytes: 0 }), /Speicher/);
  blocked();
  // The same window may try again, too.
  assert.equal(run(base, backup, writing, { inspect }).sha256, all[0]);
});

test('whoever chooses a profile whose settings nobody can read begins new ones, and keeps the rest', () => {
  const damaged = { 'settings.json': '{"name":"Mi', 'settings.json.last-good': '\0\0' };
  for (const [files, readable] of [
    [damaged, false],
    [{ ...damaged, 'settings.json.last-good': '{"name":"Mira"}' }, true],
  ] as const) {
    const base = lay('Tivora');
    const profile = join(base, 'Tivora');
    write(profile, files);
    assert.equal(catalogue(base).items[0]?.damaged === true, !readable);
    run(base, 'current');
    assert.deepEqual(readSettings(join(profile, 'settings.json')), readable ? { name: 'Mira' } : {});
    assert.equal(fs.readFileSync(join(profile, 'drafts/a'), 'utf8'), 'Half a sentence');
    const kept = fs.readdirSync(profile).filter((name) => name.startsWith('settings.json'));
    assert.deepEqual(
      kept.map((name) => fs.readFileSync(join(profile, name), 'utf8')).toSorted(),
      Object.values(files).toSorted(),
    );
  }
});

test('a lock that was damaged keeps everybody out until a repair has gone through', () => {
  const { base, all, choice } = (SCENES['with one profile'] as () => Scene)();
  write(base, { 'Tivora-Profile-Recovery/active.json': '{"pid":1' });
  assert.throws(() => runtimeDirectory(base, anotherProcess()), /Reparaturstatus ist unklar/);
  assert.equal(run(base, choice).sha256, all[0]);
  runtimeDirectory(base, anotherProcess());
});

test('what changes meanwhile, or was changed since, is never taken over', () => {
  const scene = (SCENES['with a backup'] as () => Scene)();
  const { directory } = catalogue(scene.base).items.find(({ id }) => id === scene.choice) as CatalogueItem;
  fs.appendFileSync(join(directory, 'settings.json'), ' ');
  assert.throws(() => run(scene.base, scene.choice), /Sicherung wurde verändert/);

  const { base, all, choice } = (SCENES['with two profiles'] as () => Scene)();
  const before = fs.readdirSync(base);
  const attempt = (more: Partial<RecoverOptions>) => () => run(base, choice, writing, more);
  const progress = ({ stage }: { stage: string }) => {
    if (stage === 'Gewähltes Profil vorbereiten') fs.writeFileSync(join(base, 'Brennquist/late'), 'x');
  };
  assert.throws(attempt({ progress }), /Original wurde während der Sicherung verändert/);
  fs.rmSync(join(base, 'Brennquist/late'));
  let asked = 0;
  assert.throws(attempt({ canMigrate: () => ++asked === 1 }), /sichere Übernahme wurde angehalten/);
  const needed =
    67_108_864 +
    catalogue(base)
      .items.slice(0, 2)
      .reduce((sum, { bytes }) => sum + bytes, 15 + 15);
  assert.throws(attempt({ freeBytes: needed - 1 }), /Speicher/);
  assert.throws(() => run(base, 'nothing'), /ausdrücklich/);
  assert.deepEqual(fs.readdirSync(base).sort(), [...before, 'Tivora-Profile-Recovery'].sort(), 'no copy takes room');
  assert.throws(() => runtimeDirectory(base, anotherProcess()), /Mehrere Profile/, 'as before');
  assert.equal(run(base, choice, writing, { freeBytes: needed }).sha256, all[0]);
});

test('attempts that broke off push no good backup out of the list', () => {
  const { base, all } = (SCENES['with a backup'] as () => Scene)();
  for (let day = 0; day < 7; day++) {
    fs.mkdirSync(join(base, `Tivora-Profile-Recovery/recovery-99999999999${day}0-${'0'.repeat(36)}/copies`), {
      recursive: true,
    });
  }
  for (const digest of all) assert.ok(offered(base).has(digest));
});
