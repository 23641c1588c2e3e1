// The Windows libraries and the types that several modules share. Type names are global: each is defined once, here.
import koffi from 'koffi';

export const kernel32 = koffi.load('kernel32.dll');
export const advapi32 = koffi.load('advapi32.dll');
export const crypt32 = koffi.load('crypt32.dll');
export const shell32 = koffi.load('shell32.dll');
export const ole32 = koffi.load('ole32.dll');
export const user32 = koffi.load('user32.dll');

export const closeHandle = kernel32.func('int __stdcall CloseHandle(intptr handle)');
export const lastError = kernel32.func('uint32 __stdcall GetLastError()');

/** A text buffer that Windows fills. */
export const textBuffer = (characters: number): Uint16Array => new Uint16Array(characters);

export function textOf(buffer: Uint16Array, length: number = buffer.indexOf(0)): string {
  return String.fromCharCode(...buffer.subarray(0, length < 0 ? buffer.length : length));
}

/** UTF-16 with the ending that Windows expects. */
export const wide = (text: string): Buffer => Buffer.from(`${text}\0`, 'utf16le');

export class WindowsError extends Error {
  readonly code: number;
  constructor(call: string, code: number) {
    super(`${call} failed with ${code}`);
    this.code = code;
  }
}
