// A lock that goes with its process, however that ends: a file that nobody else may open and that deletes itself.
import { join } from 'node:path';
import { closeHandle, kernel32 } from './native.ts';

const createFile = kernel32.func(
  'intptr __stdcall CreateFileW(str16 name, uint32 access, uint32 share, void *security, uint32 how, uint32 flags, intptr template)',
);
const WRITE = 0x40000000;
const OPEN_OR_CREATE = 4;
const DELETE_ON_CLOSE = 0x04000000;

/** Gives the way to free it, or nothing when another process has it. */
export function lockFolder(folder: string): (() => void) | undefined {
  const handle = createFile(join(folder, 'instance.lock'), WRITE, 0, null, OPEN_OR_CREATE, DELETE_ON_CLOSE, 0);
  return handle === -1 ? undefined : () => void closeHandle(handle);
}
