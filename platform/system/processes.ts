// Who is behind a process id. Numbers are reused; the time of its start tells a process apart for good.
import { readFileSync, readlinkSync } from 'node:fs';

export type ProcessIdentity =
  | { readonly state: 'absent' }
  | { readonly state: 'running'; readonly image: string; readonly startedAtUtc: string }
  /** The process is there, but this user may not ask when it started. */
  | { readonly state: 'unknown'; readonly image: string };

export type InspectProcess = (pid: number) => ProcessIdentity;

export async function loadInspectProcess(): Promise<InspectProcess> {
  if (process.platform !== 'win32') return inspectLinuxProcess;
  return (await import('./windows/processes.ts')).inspectWindowsProcess;
}

/** The kernel counts in hundredths of a second. */
const TICKS = 100;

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
  const started = new Date((boot + startTicks / TICKS) * 1000).toISOString().replace('Z', '0000Z');
  return { state: 'running', image: imageOf(pid) ?? name, startedAtUtc: started };
}

function imageOf(pid: number): string | undefined {
  try {
    return readlinkSync(`/proc/${pid}/exe`).slice(-260);
  } catch {
    return undefined;
  }
}
