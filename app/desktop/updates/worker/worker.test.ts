// What the workers do with an installer, and above all when they don't run it. The script runs wherever there is a
// PowerShell; the native worker on Windows and under mono.
import assert from 'node:assert/strict';
import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { createHash, randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { chmodSync, cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, describe, test } from 'node:test';
import { Language, Parser } from 'web-tree-sitter';
import { until } from '../../../../tests/waiting.ts';
import { buildWorker, compileForWindows, ensureMono } from '../../../../tools/build-worker.ts';

const require = createRequire(import.meta.url);
const SOURCE = 'app/desktop/updates/worker';
const SHELL = ['powershell', 'pwsh'].find((name) => spawnSync(name, ['-Version'], { stdio: 'ignore' }).status === 0);
const folder = mkdtempSync(join(tmpdir(), 'worker-'));
after(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));

interface Attempt {
  readonly installer: string;
  readonly app: string;
  /** The receipt's path. The wish to cancel lies beside it. */
  readonly receipt: string;
  readonly token: string;
}

interface Case {
  readonly what: string;
  readonly job?: Readonly<Record<string, unknown>>;
  readonly waitSeconds?: number;
  readonly dryRun?: boolean;
  /** What happens while the worker waits for the app's end. */
  meanwhile?(attempt: Attempt): void;
  /** Whether the app doesn't end. */
  readonly stays?: boolean;
  /** Another process of the app goes on when it has ended. */
  readonly other?: boolean;
  /** The exit code, and the last receipt's phase and stage. */
  readonly native: readonly [number, string?, string?];
  readonly script?: readonly [number, string?, string?];
  /** What was started, with its arguments. */
  readonly installer?: string;
  readonly app?: string;
}

const alter = (path: string) => {
  const bytes = readFileSync(path);
  bytes[bytes.length - 1] = 1;
  writeFileSync(path, bytes);
};
const INSTALLS = '/S --updated --force-run\n';
const REOPENS = '--update-failed\n';

const CASES: readonly Case[] = [
  {
    what: 'an update is installed once the app has ended',
    native: [0, 'installation-complete', 'wait-installer'],
    script: [0, 'installer-started', 'start-installer'],
    installer: INSTALLS,
  },
  {
    what: 'an installer that fails has the last word',
    meanwhile: ({ installer }) => writeFileSync(`${installer}.exit`, '7'),
    native: [4, 'installation-failed', 'wait-installer'],
    installer: INSTALLS,
  },
  {
    what: 'an altered installer never runs, and the app comes back',
    meanwhile: ({ installer }) => alter(installer),
    native: [1, 'failed-reopened', 'verify-installer'],
    script: [1, 'failed-reopened', 'verify-installer'],
    app: REOPENS,
  },
  {
    what: 'an altered app isn’t opened either',
    meanwhile({ installer, app }) {
      alter(installer);
      alter(app);
    },
    native: [1, 'failed', 'verify-installer'],
    script: [1, 'failed', 'verify-installer'],
  },
  {
    what: 'the app takes its wish back',
    meanwhile: ({ receipt, token }) => writeFileSync(`${receipt}.cancel`, token),
    native: [1, 'failed', 'cancelled'],
    script: [1, 'failed', 'cancelled'],
  },
  {
    what: 'a wish of another attempt is none',
    meanwhile: ({ receipt }) => writeFileSync(`${receipt}.cancel`, randomUUID()),
    native: [0, 'installation-complete', 'wait-installer'],
    script: [0, 'installer-started', 'start-installer'],
    installer: INSTALLS,
  },
  {
    what: 'what may be a wish isn’t read without end',
    meanwhile: ({ receipt, token }) => writeFileSync(`${receipt}.cancel`, token.repeat(4)),
    native: [1, 'failed', 'wait-parent'],
  },
  {
    what: 'an app that doesn’t end keeps its files',
    stays: true,
    waitSeconds: 1,
    native: [1, 'failed', 'wait-parent'],
    script: [1, 'failed', 'wait-parent'],
  },
  {
    what: 'so does another process of the app',
    other: true,
    // The app's end has to be noticed within it, too.
    waitSeconds: 6,
    native: [1, 'failed-reopened', 'wait-app-processes'],
    script: [1, 'failed-reopened', 'wait-app-processes'],
    app: REOPENS,
  },
  {
    what: 'a trial ends before anything is installed',
    dryRun: true,
    native: [0, 'verified-dry-run', 'verify-installer'],
    script: [0, 'verified-dry-run', 'verify-installer'],
  },
  { what: 'a job with a key too many', job: { more: 1 }, native: [2] },
  { what: 'a job of another kind', job: { kind: 'tivora-verified-update-v2' }, native: [2] },
  { what: 'a job without a number where one belongs', job: { parentId: '1' }, native: [1] },
  { what: 'a receipt of another name', job: { receipt: '/tmp/handoff.json' }, native: [2] },
  { what: 'an installer from another folder', job: { installer: '/tmp/Tivora-Setup-2.0.0.exe' }, native: [2] },
  { what: 'an app of another name', job: { restartExecutable: '/bin/sh' }, native: [2] },
];

const digestOf = (path: string) => createHash('sha256').update(readFileSync(path)).digest('hex');
const textIn = (path: string) => (existsSync(path) ? readFileSync(path, 'utf8') : undefined);
const phaseIn = (path: string) => JSON.parse(textIn(path) ?? '{}').phase;

/** A process that does nothing; on Windows there is no "sleep". */
function idle(program = process.execPath): ChildProcess {
  return spawn(program, ['-e', 'setTimeout(() => {}, 60_000)'], { stdio: 'ignore' });
}

async function play(start: (job: Record<string, unknown>, path: string) => ChildProcess, scenario: Case) {
  const token = randomUUID();
  const place = join(folder, token);
  mkdirSync(place);
  const attempt: Attempt = {
    installer: join(place, 'Tivora-Setup-2.0.0.exe'),
    app: join(place, 'tivora.exe'),
    receipt: join(place, `handoff-${token}.json`),
    token,
  };
  for (const program of [attempt.installer, attempt.app]) {
    // The program is padded, so that its last byte can change and it still runs.
    writeFileSync(program, Buffer.concat([readFileSync(join(folder, 'fake.exe')), Buffer.alloc(512)]));
    chmodSync(program, 0o755);
  }
  const parent = idle();
  const otherProgram = join(place, process.platform === 'win32' ? 'Brennquist.exe' : 'Brennquist');
  if (scenario.other) cpSync(process.execPath, otherProgram);
  const other = scenario.other ? idle(otherProgram) : undefined;
  try {
    const job = {
      schema: 1,
      kind: 'tivora-verified-update-v1',
      token,
      parentId: parent.pid,
      waitSeconds: scenario.waitSeconds ?? 120,
      installer: attempt.installer,
      receipt: attempt.receipt,
      size: readFileSync(attempt.installer).length,
      sha256: digestOf(attempt.installer),
      restartExecutable: attempt.app,
      restartSha256: digestOf(attempt.app),
      dryRun: scenario.dryRun ?? false,
      ...scenario.job,
    };
    const path = join(place, `job-${token}.json`);
    writeFileSync(path, JSON.stringify(job));
    const worker = start(job, path);
    const ended = once(worker, 'exit');
    // A worker that waits in vain may have given up before anybody looks.
    if (!scenario.job && !scenario.stays) await until(() => phaseIn(attempt.receipt) === 'waiting-parent');
    scenario.meanwhile?.(attempt);
    if (!scenario.stays) parent.kill();
    const [code] = await ended;
    // The app that was started last may still be writing.
    if (scenario.app) await until(() => textIn(`${attempt.app}.started`));
    const told = JSON.parse(textIn(attempt.receipt) ?? '{}');
    return {
      end: [code, told.phase, told.stage].filter((part) => part !== undefined),
      exitCode: told.installerExitCode,
      installer: textIn(`${attempt.installer}.started`),
      app: textIn(`${attempt.app}.started`),
    };
  } finally {
    parent.kill();
    other?.kill();
  }
}

const mono = process.platform === 'win32' || ensureMono();
before(() => {
  if (!mono) return;
  buildWorker(join(folder, 'built'));
  compileForWindows(join(SOURCE, 'fake-program.cs'), join(folder, 'fake.exe'));
});

describe('the native worker', { skip: !mono && 'needs mono', concurrency: 4 }, () => {
  const program = join(folder, 'built/update-worker.exe');
  const [runner = program, ...own] = process.platform === 'win32' ? [program] : ['mono', program];
  for (const given of CASES) {
    test(given.what, async () => {
      const found = await play((_, path) => spawn(runner, [...own, '--job', path], { stdio: 'ignore' }), given);
      const exitCode = { 0: given.installer && 0, 4: 7 }[given.native[0]];
      assert.deepEqual(found, { end: given.native, exitCode, installer: given.installer, app: given.app });
    });
  }
});

const SCRIPT = join(SOURCE, 'update-handoff.ps1');

describe('the script', { skip: !(SHELL && mono) && 'needs PowerShell and mono', concurrency: 4 }, () => {
  const start = (job: Record<string, unknown>) => {
    const { parentId, installer, size, sha256, receipt, token, waitSeconds, dryRun } = job;
    const values = { parentId, installer, size, sha256, receipt, token, waitSeconds };
    const { restartExecutable, restartSha256 } = job;
    const words = Object.entries({ ...values, restartExecutable, restartSha256 });
    const how = ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-File', SCRIPT];
    const task = words.flatMap(([name, value]) => [`-${name}`, String(value)]);
    return spawn(SHELL ?? '', [...how, ...task, ...(dryRun ? ['-DryRun'] : [])], { stdio: 'ignore' });
  };
  for (const { script, ...given } of CASES) {
    if (!script) continue;
    test(given.what, async () => {
      const { end, installer, app } = await play(start, given);
      assert.deepEqual({ end, installer, app }, { end: script, installer: given.installer, app: given.app });
    });
  }
});

test('the script is sound PowerShell, in letters that every Windows reads alike', async () => {
  await Parser.init();
  const parser = new Parser();
  parser.setLanguage(await Language.load(require.resolve('tree-sitter-powershell/tree-sitter-powershell.wasm')));
  const text = readFileSync(SCRIPT, 'utf8');
  assert.equal(parser.parse(text)?.rootNode.hasError, false);
  assert.match(text, /^[\n -~]*$/);
});
