// Pictures as Windows wants them.
import { user32 } from './native.ts';

const create = user32.func(
  'intptr __stdcall CreateIconFromResourceEx(void *bytes, uint32 length, int isIcon, uint32 version, int width, int height, uint32 flags)',
);
const destroy = user32.func('int __stdcall DestroyIcon(intptr icon)');
const VERSION = 0x30000;

/** 0 when Windows can't read it. */
export function iconFromPng(png: Uint8Array): number {
  const { buffer, byteOffset, byteLength } = png;
  const view = new DataView(buffer, byteOffset, byteLength);
  // Width and height stand at the same place in every PNG.
  return byteLength < 24 ? 0 : create(png, byteLength, 1, VERSION, view.getUint32(16), view.getUint32(20), 0);
}

export const destroyIcon = (icon: number): void => void (icon && destroy(icon));
