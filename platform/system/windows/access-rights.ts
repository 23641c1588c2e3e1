// Folders that only the user and the system itself may open.
import koffi from 'koffi';
import { advapi32, closeHandle, kernel32, lastError, WindowsError } from './native.ts';

const currentProcess = kernel32.func('intptr __stdcall GetCurrentProcess()');
const openToken = advapi32.func('int __stdcall OpenProcessToken(intptr process, uint32 access, _Out_ intptr *token)');
const askToken = advapi32.func(
  'int __stdcall GetTokenInformation(intptr token, int what, void *answer, uint32 length, _Out_ uint32 *used)',
);
const nameId = advapi32.func('int __stdcall ConvertSidToStringSidW(uintptr id, _Out_ uintptr *text)');
const readRights = advapi32.func(
  'int __stdcall ConvertStringSecurityDescriptorToSecurityDescriptorW(str16 text, uint32 version, _Out_ uintptr *rights, void *size)',
);
const setRights = advapi32.func('int __stdcall SetFileSecurityW(str16 path, uint32 what, uintptr rights)');
const free = kernel32.func('uintptr __stdcall LocalFree(uintptr memory)');
const QUERY = 8;
const USER = 1;
/** Sets the list of who may do what, and lets the folder inherit nothing from the one above. */
const OWN_LIST = 0x80000004;

function expect(call: string, worked: number): void {
  if (!worked) throw new WindowsError(call, lastError());
}

function userId(): string {
  const token = [0];
  expect('OpenProcessToken', openToken(currentProcess(), QUERY, token));
  try {
    const answer = Buffer.alloc(256);
    expect('GetTokenInformation', askToken(token[0], USER, answer, answer.length, [0]));
    const text = [0];
    expect('ConvertSidToStringSidW', nameId(answer.readBigUInt64LE(0), text));
    const id = koffi.decode.string16(BigInt(text[0] ?? 0));
    free(text[0]);
    return id;
  } finally {
    closeHandle(token[0]);
  }
}

/** Call it on a new, empty folder: whatever is made in it later gets the same rights. */
export function keepToUser(folder: string): void {
  const rights = [0];
  const text = `D:P(A;OICI;FA;;;${userId()})(A;OICI;FA;;;SY)`;
  expect('ConvertStringSecurityDescriptorToSecurityDescriptorW', readRights(text, 1, rights, null));
  const worked = setRights(folder, OWN_LIST, rights[0]);
  free(rights[0]);
  expect('SetFileSecurityW', worked);
}
