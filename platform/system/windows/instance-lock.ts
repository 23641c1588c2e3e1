// A lock that goes with its process, however that ends: a file that nobody else may open and that deletes itself.
import { join } from 'node:path';
import { kernel32, lastError, user32, WindowsError } from './native.ts';

const createFile = kernel32.func(
  'intptr __stdcall CreateFileW(str16 name, uint32 access, uint32 share, void *security, uint32 how, uint32 flags, intptr template)',
);
const allowForeground = user32.func('int __stdcall AllowSetForegroundWindow(uint32 process)');
const WRITE = 0x40000000;
const OPEN_OR_CREATE = 4;
const DELETE_ON_CLOSE = 0x04000000;
const ANYBODY = 0xffffffff;
/** Windows' errors for a file that another process has open, and for one that is just being deleted. */
const TAKEN = [32, 5];

export function lockFolder(folder: string): boolean {
  const file = createFile(join(folder, 'instance.lock'), WRITE, 0, null, OPEN_OR_CREATE, DELETE_ON_CLOSE, 0);
  if (file !== -1) return true;
  const code = lastError();
  if (TAKEN.includes(code)) return false;
  throw new WindowsError('CreateFileW', code);
}

/** The user has just started us, or pressed our icon: only we can pass on the right to come forward. */
export const letForward = (): void => void allowForeground(ANYBODY);
