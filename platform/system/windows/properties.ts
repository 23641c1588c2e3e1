// What Windows keeps with a file or a window, such as the application id that groups an app's windows and notifications.
import koffi from 'koffi';
import { callMethod, guid } from './com.ts';
import { wide } from './native.ts';

/** The interface through which an object shows and changes such properties. */
export const AS_PROPERTIES = '886D8EEB-8CF2-4446-8D02-CDBA1DBDCF99';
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
