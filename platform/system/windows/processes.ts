// Processes: which run, and what they are.
import koffi from 'koffi';
import type { ProcessIdentity } from '../processes.ts';
import { closeHandle, kernel32, lastError, textBuffer, textOf, WindowsError } from './native.ts';

const ASK = 0x1000;
const NO_SUCH_PROCESS = 87;
const RUNNING = 259;
/** From 1601, where Windows begins to count, to 1970, in its steps of 100 nanoseconds. */
const EPOCH = 116_444_736_000_000_000n;

const openProcess = kernel32.func('intptr __stdcall OpenProcess(uint32 access, int inherit, uint32 pid)');
const timesOf = kernel32.func(
  'int __stdcall GetProcessTimes(intptr process, _Out_ uint64 *created, _Out_ uint64 *ended, _Out_ uint64 *kernel, _Out_ uint64 *user)',
);
const exitCodeOf = kernel32.func('int __stdcall GetExitCodeProcess(intptr process, _Out_ uint32 *code)');
const imageOf = kernel32.func(
  'int __stdcall QueryFullProcessImageNameW(intptr process, uint32 flags, _Out_ uint16 *name, _Inout_ uint32 *length)',
);

export function inspectWindowsProcess(pid: number): ProcessIdentity {
  const process = openProcess(ASK, 0, pid);
  if (!process) return lastError() === NO_SUCH_PROCESS ? { state: 'absent' } : { state: 'unknown', image: '' };
  try {
    const code = [0];
    // A process that has ended can still be opened while somebody holds a handle to it.
    if (exitCodeOf(process, code) && code[0] !== RUNNING) return { state: 'absent' };
    const name = textBuffer(1024);
    const length = [name.length];
    const image = imageOf(process, 0, name, length) ? textOf(name, length[0]).slice(-260) : '';
    const created = [0n];
    if (!timesOf(process, created, [0n], [0n], [0n])) return { state: 'unknown', image };
    return { state: 'running', image, startedAtUtc: utc(BigInt(created[0] ?? 0n)) };
  } finally {
    closeHandle(process);
  }
}

/** The time with all seven decimals that Windows knows: JavaScript's dates would drop four of them. */
function utc(ticks: bigint): string {
  const unix = ticks - EPOCH;
  const seconds = new Date(Number(unix / 10_000_000n) * 1000).toISOString().slice(0, 19);
  return `${seconds}.${String(unix % 10_000_000n).padStart(7, '0')}Z`;
}

const processEntry = koffi.struct('PROCESSENTRY32W', {
  dwSize: 'uint32',
  usage: 'uint32',
  pid: 'uint32',
  heap: 'uintptr',
  module: 'uint32',
  threads: 'uint32',
  parent: 'uint32',
  priority: 'int32',
  flags: 'uint32',
  exe: koffi.array('char16', 260, 'String'),
});
const snapshot = kernel32.func('intptr __stdcall CreateToolhelp32Snapshot(uint32 what, uint32 pid)');
const first = kernel32.func('int __stdcall Process32FirstW(intptr snapshot, _Inout_ PROCESSENTRY32W *entry)');
const next = kernel32.func('int __stdcall Process32NextW(intptr snapshot, _Inout_ PROCESSENTRY32W *entry)');
const PROCESSES = 2;

export function runningProcesses(): { image: string; pid: number }[] {
  const list = snapshot(PROCESSES, 0);
  if (list === -1) throw new WindowsError('CreateToolhelp32Snapshot', lastError());
  try {
    const found: { image: string; pid: number }[] = [];
    const entry = { dwSize: koffi.sizeof(processEntry), exe: '', pid: 0 };
    for (let more = first(list, entry); more; more = next(list, entry))
      found.push({ image: entry.exe, pid: entry.pid });
    return found;
  } finally {
    closeHandle(list);
  }
}
