import assert from 'node:assert/strict';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { after, test } from 'node:test';
import type { StartedProgram } from '../../../platform/system/started-program.ts';
import { until } from '../../../tests/waiting.ts';
import { buildWorker, ensureMono } from '../../../tools/build-worker.ts';
import type { HandoffStatus, HandoffTask } from './handoff.ts';
import { takeBackWaiting } from './handoff-attempt.ts';
import { openLauncher } from './launch-installer.ts';

const folder = mkdtempSync(join(tmpdir(), 'launch-'));
after(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
const skip = !ensureMono() && 'needs mono';
const worker = join(folder, 'worker');
if (!skip) buildWorker(worker);

let places = 0;
function placeFor(app: string) {
  const place = join(folder, String(++places));
  mkdirSync(place);
  const installer = join(place, 'Tivora-Setup-2.0.0.exe');
  writeFileSync(installer, 'MZ');
  writeFileSync(join(place, app), 'the app');
  const statuses: HandoffStatus[] = [];
  const task: HandoffTask = {
    size: 2,
    sha256: '0'.repeat(64),
    restartExecutable: join(place, app),
    onStatus: (status) => void statuses.push(status),
  };
  return { place, installer, task, told: statuses };
}

test('a worker waits for the end of this app, until the app is started again', { skip }, async () => {
  const { place, installer, task, told } = placeFor('Tivora.exe');
  const runner = process.platform === 'win32' ? '' : 'mono';
  const launch = openLauncher({ installed: true, starter: '', worker, runner });
  const { receipt } = await launch(installer, task);
  assert.deepEqual(
    told.map(({ phase }) => phase),
    ['start-native-worker', 'worker-ready'],
  );
  takeBackWaiting(place);
  await until(() => JSON.parse(readFileSync(receipt, 'utf8')).stage === 'cancelled');
});

test('a worker that has told nothing yet is taken back, too, and none that got further', () => {
  const place = join(folder, 'told');
  mkdirSync(place);
  const attempts = ['', 'waiting-parent', 'installer-started'].map((phase, number) => {
    const token = `00000000-0000-4000-8000-00000000000${number}`;
    writeFileSync(join(place, `job-${token}.json`), '{}');
    const receipt = join(place, `handoff-${token}.json`);
    if (phase) writeFileSync(receipt, JSON.stringify({ phase }));
    return { token, cancel: `${receipt}.cancel` };
  });
  takeBackWaiting(place);
  assert.deepEqual(
    attempts.map(({ token, cancel }) => existsSync(cancel) && readFileSync(cancel, 'utf8') === token),
    [true, true, false],
  );
});

/** What a started program does: it ends with this code, ignores every wish to end, or tells that it waits. */
type Fate = number | 'stubborn' | 'ready';

const CASES: readonly {
  readonly what: string;
  readonly app?: string;
  readonly altered?: boolean;
  readonly native?: Fate;
  readonly script?: Fate;
  /** The code of the failure, or the worker that waits. */
  readonly end: string;
  readonly started: readonly string[];
}[] = [
  { what: 'an altered worker', altered: true, script: 'ready', end: 'powershell-v1', started: ['powershell.exe'] },
  {
    what: 'one that ends at once',
    native: 2,
    script: 'ready',
    end: 'powershell-v1',
    started: ['native', 'powershell.exe'],
  },
  {
    what: 'one that can’t be stopped',
    native: 'stubborn',
    end: 'UPDATE_NATIVE_CANCEL_UNCONFIRMED',
    started: ['native'],
  },
  { what: 'both of them', native: 2, script: 1, end: 'UPDATE_BOOTSTRAP_EXITED', started: ['native', 'powershell.exe'] },
  { what: 'an app of another name', app: 'node.exe', end: 'UPDATE_NATIVE_INVALID_METADATA', started: [] },
];

for (const { what, app = 'Tivora.exe', altered, native = 0, script = 0, end, started } of CASES) {
  test(`${what}: the other worker takes over, or nobody`, { skip }, async () => {
    const { place, installer, task } = placeFor(app);
    const own = join(place, 'worker');
    mkdirSync(own);
    for (const file of readdirSync(worker)) writeFileSync(join(own, file), readFileSync(join(worker, file)));
    if (altered) writeFileSync(join(own, 'update-worker.cs'), '// Something else');
    const programs: string[] = [];
    const launch = openLauncher({ installed: true, starter: '', worker: own, runner: '' }, 'win32', (program, args) => {
      const name = basename(program.replaceAll('\\', '/')).replace(/^native-.*/, 'native');
      programs.push(name);
      const fate = name === 'native' ? native : script;
      const [, receipt = ''] = args.slice(args.indexOf('-Receipt'));
      const token = args[args.indexOf('-Token') + 1];
      const told = { token, parentId: process.pid, phase: 'waiting-parent' };
      if (fate === 'ready') writeFileSync(receipt, JSON.stringify(told));
      if (fate === 'stubborn') {
        // The worker has begun, and tells nonsense.
        const [, job = ''] = args;
        writeFileSync(join(place, basename(job).replace('job-', 'handoff-')), 'x'.repeat(4096));
      }
      const exitCode = () => (typeof fate === 'number' ? fate : undefined);
      return { problem: () => undefined, exitCode, stop() {}, leave() {} } satisfies StartedProgram;
    });
    const found = await launch(installer, task).then(
      ({ worker }) => worker,
      ({ code }) => code,
    );
    assert.deepEqual([found, programs], [end, started]);
  });
}
