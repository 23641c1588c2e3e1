import { kernel32, shell32, textBuffer, user32 } from './native.ts';

const preferredLanguages = kernel32.func(
  'int __stdcall GetUserPreferredUILanguages(uint32 flags, _Out_ uint32 *count, _Out_ uint16 *names, _Inout_ uint32 *length)',
);
const setAppId = shell32.func('int32 __stdcall SetCurrentProcessExplicitAppUserModelID(str16 id)');
const metric = user32.func('int __stdcall GetSystemMetrics(int which)');
const BY_NAME = 8;
const SHUTTING_DOWN = 0x2000;

/** The languages that the user prefers, first choice first. */
export function languages(): string[] {
  const names = textBuffer(2048);
  if (!preferredLanguages(BY_NAME, [0], names, [names.length])) return [];
  return String.fromCharCode(...names)
    .split('\0')
    .filter(Boolean);
}

/** Sets the name under which the task bar and the notifications know this process. */
export const useAppId = (id: string): void => void setAppId(id);

export const sessionEnds = (): boolean => metric(SHUTTING_DOWN) !== 0;
