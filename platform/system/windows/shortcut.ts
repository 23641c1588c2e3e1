// Shortcut files, with the application id that groups an app's windows and notices.
import koffi from 'koffi';
import type { Shortcut } from '../system.ts';
import { callMethod, createObject, guid, interfaceOf, release } from './com.ts';
import { wide } from './native.ts';

const SHELL_LINK = '00021401-0000-0000-C000-000000000046';
const AS_LINK = '000214F9-0000-0000-C000-000000000046';
const AS_FILE = '0000010B-0000-0000-C000-000000000046';
const AS_PROPERTIES = '886D8EEB-8CF2-4446-8D02-CDBA1DBDCF99';
const APP_PROPERTIES = '9F4C2855-9F79-4B39-A8D0-E1D42DE1D5F3';
export const APP_ID = 5;
const TEXT = 31;

koffi.struct('PROPVARIANT_TEXT', {
  type: 'uint16',
  a: 'uint16',
  b: 'uint16',
  c: 'uint16',
  value: 'void *',
  rest: 'uintptr',
});

/** A property store's key: the set's id and the place in it. */
export function setTextProperty(store: number, place: number, text: string): void {
  const key = Buffer.concat([guid(APP_PROPERTIES), Buffer.from(Uint32Array.of(place).buffer)]);
  callMethod(store, 6, 'void *key, PROPVARIANT_TEXT *value', key, {
    type: TEXT,
    a: 0,
    b: 0,
    c: 0,
    value: wide(text),
    rest: 0,
  });
}

export function writeShortcut(file: string, { target, folder, description, icon, appId }: Shortcut): void {
  const link = createObject(SHELL_LINK, AS_LINK);
  try {
    callMethod(link, 20, 'str16 path', target);
    callMethod(link, 9, 'str16 folder', folder);
    callMethod(link, 7, 'str16 description', description);
    callMethod(link, 17, 'str16 icon, int place', icon, 0);
    const properties = interfaceOf(link, AS_PROPERTIES);
    setTextProperty(properties, APP_ID, appId);
    callMethod(properties, 7, '');
    release(properties);
    const asFile = interfaceOf(link, AS_FILE);
    callMethod(asFile, 6, 'str16 file, int remember', file, 1);
    release(asFile);
  } finally {
    release(link);
  }
}
