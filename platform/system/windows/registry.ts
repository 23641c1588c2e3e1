// Values of the present user in the registry.
import { advapi32, textBuffer, textOf, WindowsError, wide } from './native.ts';

const CURRENT_USER = -2147483647;
const TEXT = 1;
const ONLY_TEXT = 2;
const ABSENT = 2;

const set = advapi32.func(
  'int __stdcall RegSetKeyValueW(intptr root, str16 key, str16 name, uint32 type, void *data, uint32 bytes)',
);
const get = advapi32.func(
  'int __stdcall RegGetValueW(intptr root, str16 key, str16 name, uint32 flags, void *type, _Out_ uint16 *data, _Inout_ uint32 *bytes)',
);
const removeValue = advapi32.func('int __stdcall RegDeleteKeyValueW(intptr root, str16 key, str16 name)');
const removeTree = advapi32.func('int __stdcall RegDeleteTreeW(intptr root, str16 key)');

function expect(call: string, code: number, ...fine: number[]): void {
  if (code !== 0 && !fine.includes(code)) throw new WindowsError(call, code);
}

/** Makes the key if it isn't there. Without a name, the text becomes the key's default value. */
export function writeText(key: string, name: string | null, text: string): void {
  const data = wide(text);
  expect('RegSetKeyValueW', set(CURRENT_USER, key, name, TEXT, data, data.length));
}

export function readText(key: string, name: string | null): string | undefined {
  const buffer = textBuffer(32_768);
  const bytes = [buffer.byteLength];
  const code = get(CURRENT_USER, key, name, ONLY_TEXT, null, buffer, bytes);
  if (code === ABSENT) return undefined;
  expect('RegGetValueW', code);
  return textOf(buffer);
}

export const deleteText = (key: string, name: string): void =>
  expect('RegDeleteKeyValueW', removeValue(CURRENT_USER, key, name), ABSENT);

export const deleteKey = (key: string): void => expect('RegDeleteTreeW', removeTree(CURRENT_USER, key), ABSENT);
