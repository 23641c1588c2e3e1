// Builds what installs updates on Windows into `build/worker`: a small program for the .NET Framework, which every
// Windows has, its source, the script that stands in for it, and a record by which the app knows all that again.
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { cpSync, mkdirSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { aptInstall, onPath } from './system-packages.ts';

const SOURCE = 'app/desktop/updates/worker';
const PROGRAM = 'update-worker.exe';
const CODE = 'update-worker.cs';

const digestOf = (file: string) => createHash('sha256').update(readFileSync(file)).digest('hex');

/** Makes sure that the compiler is there, and what runs its programs. */
export function ensureMono(): boolean {
  const there = () => ['mcs', 'mono'].every(onPath);
  return there() || (aptInstall(['mono-mcs', 'mono-runtime', 'libmono-system-web-extensions4.0-cil']) && there());
}

export function compileForWindows(source: string, target: string): void {
  const how = ['-langversion:5', '-target:winexe', '-r:System.Web.Extensions', `-out:${target}`, source];
  execFileSync('mcs', how, { stdio: ['ignore', 'ignore', 'inherit'] });
}

/** Each build of the program has other bytes, even of the same source. */
export function buildWorker(target = 'build/worker'): string {
  rmSync(target, { recursive: true, force: true });
  mkdirSync(target, { recursive: true });
  for (const file of [CODE, 'update-handoff.ps1']) cpSync(join(SOURCE, file), join(target, file));
  const program = join(target, PROGRAM);
  compileForWindows(join(SOURCE, CODE), program);
  const record = {
    abi: 1,
    sourceSha256: digestOf(join(target, CODE)),
    binarySha256: digestOf(program),
    binaryBytes: readFileSync(program).length,
    compilerSha256: digestOf(realpathSync(execFileSync('which', ['mcs'], { encoding: 'utf8' }).trim())),
  };
  writeFileSync(join(target, 'update-worker-integrity.json'), JSON.stringify(record));
  return target;
}

if (import.meta.main) {
  if (ensureMono()) console.log(`The update worker is built in ${buildWorker()}`);
  else console.error('The update worker needs mcs, from the packages mono-mcs and mono-runtime.');
}
