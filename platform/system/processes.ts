// Who is behind a process id. Numbers are reused; the time of its start tells a process apart for good.
import { spawnSync } from 'node:child_process';
import { readFileSync, readlinkSync } from 'node:fs';

export type ProcessIdentity =
  | { readonly state: 'absent' }
  | { readonly state: 'running'; readonly image: string; readonly startedAtUtc: string }
  /** The process is there, but this user may not ask when it started. */
  | { readonly state: 'unknown'; readonly image: string };

export type InspectProcess = (pid: number) => ProcessIdentity;

export async function loadInspectProcess(): Promise<InspectProcess> {
  if (process.platform === 'linux') return inspectLinuxProcess;
  if (process.platform !== 'win32') return inspectUnixProcess;
  return (await import('./windows/processes.ts')).inspectWindowsProcess;
}

/** The kernel counts in hundredths of a second. */
const TICKS = 100;
const LONGEST_IMAGE = 260;

export function inspectLinuxProcess(pid: number): ProcessIdentity {
  let stat: string;
  try {
    stat = readFileSync(`/proc/${pid}/stat`, 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return { state: 'absent' };
    return { state: 'unknown', image: '' };
  }
  // The name stands in brackets and may hold anything, also brackets and blanks.
  const end = stat.lastIndexOf(')');
  const name = stat.slice(stat.indexOf('(') + 1, end);
  const startTicks = Number(stat.slice(end + 2).split(' ')[19]);
  const boot = Number(/^btime (\d+)/m.exec(readFileSync('/proc/stat', 'utf8'))?.[1]);
  return { state: 'running', image: imageOf(pid) ?? name, startedAtUtc: utc((boot + startTicks / TICKS) * 1000) };
}

function imageOf(pid: number): string | undefined {
  try {
    return readlinkSync(`/proc/${pid}/exe`).slice(-LONGEST_IMAGE);
  } catch {
    return undefined;
  }
}

/** macOS has no such files, but a program that knows, to the second. */
export function inspectUnixProcess(pid: number): ProcessIdentity {
  const env = { PATH: process.env.PATH, LC_ALL: 'C', TZ: 'UTC' };
  const words = ['-o', 'lstart=', '-o', 'comm=', '-p', `${pid}`];
  const { status, stdout } = spawnSync('ps', words, { env, encoding: 'utf8' });
  // "Sat Jan  2 13:29:16 2027 /usr/bin/node"
  const [, started, image] = /^\s*(\w+ +\w+ +\d+ [\d:]+ \d+) +(.+)/.exec(stdout ?? '') ?? [];
  if (started && image) {
    return {
      state: 'running',
      image: image.trim().slice(-LONGEST_IMAGE),
      startedAtUtc: utc(Date.parse(`${started} UTC`)),
    };
  }
  return status === 1 ? { state: 'absent' } : { state: 'unknown', image: '' };
}

/** As exact as Windows counts. */
const utc = (milliseconds: number) => new Date(milliseconds).toISOString().replace('Z', '0000Z');
