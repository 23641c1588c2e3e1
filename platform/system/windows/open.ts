// What Windows opens for the user: with the program that is meant for it, or in the Explorer.
import koffi from 'koffi';
import { guid, useObjects } from './com.ts';
import { ole32, shell32, WindowsError } from './native.ts';

const execute = shell32.func(
  'intptr __stdcall ShellExecuteW(intptr window, str16 verb, str16 file, str16 parameters, str16 folder, int show)',
);
const itemAt = shell32.func('uintptr __stdcall ILCreateFromPathW(str16 path)');
const freeItem = shell32.func('void __stdcall ILFree(uintptr item)');
const select = shell32.func(
  'int32 __stdcall SHOpenFolderAndSelectItems(uintptr item, uint32 count, void *items, uint32 flags)',
);
const knownFolder = shell32.func(
  'int32 __stdcall SHGetKnownFolderPath(void *id, uint32 flags, intptr user, _Out_ uintptr *path)',
);
const freeText = ole32.func('void __stdcall CoTaskMemFree(uintptr memory)');
const NORMAL = 1;
const WORKED = 32;
const DOWNLOADS = '374DE290-123F-4565-9164-39C4925E467B';

export function open(target: string): void {
  const result = execute(0, null, target, null, null, NORMAL);
  if (result <= WORKED) throw new WindowsError('ShellExecuteW', result);
}

/** Opens the folder that the file lies in, with the file marked. */
export function showInFolder(path: string): void {
  useObjects();
  const item = itemAt(path);
  if (!item) throw new WindowsError('ILCreateFromPathW', 0);
  const result = select(item, 0, null, 0);
  freeItem(item);
  if (result < 0) throw new WindowsError('SHOpenFolderAndSelectItems', result >>> 0);
}

/** Windows has to be asked: the user may have moved the folder to another drive. */
export function downloadsFolder(): string | undefined {
  const text = [0];
  if (knownFolder(guid(DOWNLOADS), 0, 0, text) < 0) return undefined;
  const path = koffi.decode.string16(BigInt(text[0] ?? 0));
  freeText(text[0]);
  return path;
}
