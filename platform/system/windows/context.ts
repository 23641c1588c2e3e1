// Where this process really works. Windows shows programs from its store folders of their own under the usual paths, and
// people lead such paths elsewhere.
import { realpathSync } from 'node:fs';
import { kernel32 } from './native.ts';

const currentProcess = kernel32.func('intptr __stdcall GetCurrentProcess()');
const packageName = kernel32.func(
  'int32 __stdcall GetPackageFullName(intptr process, _Inout_ uint32 *length, void *name)',
);
const attributesOf = kernel32.func('uint32 __stdcall GetFileAttributesW(str16 path)');
const NO_PACKAGE = 15700;
const FOLDER = 0x10;
const LEADS_ELSEWHERE = 0x400;
const ABSENT = 0xffffffff;

export const isPackaged = (): boolean => packageName(currentProcess(), [0], null) !== NO_PACKAGE;

/** Whether the path leads to a folder, and through no link. Gives nothing when there is nothing at that path. */
export function isRealFolder(path: string): boolean | undefined {
  const attributes = attributesOf(path);
  if (attributes === ABSENT) return undefined;
  if (!(attributes & FOLDER) || attributes & LEADS_ELSEWHERE) return false;
  const form = (text: string) => text.replace(/\\+$/, '').toLowerCase();
  return form(realpathSync.native(path)) === form(path);
}
