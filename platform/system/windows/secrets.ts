// Windows' own user-bound storage: another user of this machine, or a changed byte, opens nothing.
import koffi from 'koffi';
import type { Secrets } from '../system.ts';
import { crypt32, kernel32, lastError, WindowsError } from './native.ts';

koffi.struct('DATA_BLOB', { size: 'uint32', data: 'void *' });
const NO_DIALOG = 1;
const protect = crypt32.func(
  'int __stdcall CryptProtectData(DATA_BLOB *input, str16 description, DATA_BLOB *entropy, void *reserved, void *prompt, uint32 flags, _Out_ DATA_BLOB *output)',
);
const unprotect = crypt32.func(
  'int __stdcall CryptUnprotectData(DATA_BLOB *input, void *description, DATA_BLOB *entropy, void *reserved, void *prompt, uint32 flags, _Out_ DATA_BLOB *output)',
);
const localFree = kernel32.func('void *__stdcall LocalFree(void *memory)');

interface Blob {
  size: number;
  data: unknown;
}

function convert(name: string, call: typeof protect, bytes: Uint8Array): Buffer {
  const output = {} as Blob;
  if (!call({ size: bytes.length, data: bytes }, null, null, null, null, NO_DIALOG, output)) {
    throw new WindowsError(name, lastError());
  }
  const copy = Buffer.from(koffi.view(output.data, output.size).slice(0));
  localFree(output.data);
  return copy;
}

export const windowsSecrets: Secrets = {
  kept: 'system',
  available: () => true,
  seal: (plain) => convert('CryptProtectData', protect, Buffer.from(plain, 'utf8')),
  unseal: (sealed) => convert('CryptUnprotectData', unprotect, sealed).toString('utf8'),
};
