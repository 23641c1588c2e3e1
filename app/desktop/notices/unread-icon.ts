// The number of unread messages as a picture: on the app's icon for the tray, alone for the task bar.
import { fileURLToPath } from 'node:url';
import { readRegularFile } from '../../../platform/files/read-regular.ts';
import type { ShellWindow } from '../../../platform/shell/shell.ts';
import type { Tray } from '../../../platform/system/system.ts';
import type { Translator } from '../startup/native-ui-language.ts';
import { encodePng } from './png.ts';

/** Everything is laid out on a grid of 32 units. */
const GRID = 32;
const ICON_SIZE = 64;
const GLYPH: Readonly<Record<string, string>> = {
  '0': '111 101 101 101 111',
  '1': '010 110 010 010 111',
  '2': '111 001 111 100 111',
  '3': '111 001 111 001 111',
  '4': '101 101 111 001 001',
  '5': '111 100 111 001 111',
  '6': '111 100 111 101 111',
  '7': '111 001 010 010 010',
  '8': '111 101 111 101 111',
  '9': '111 101 111 001 111',
  '+': '000 010 111 010 000',
};
const WHITE = [255, 255, 255, 255];
const RED = [206, 34, 65, 255];

const iconPixels = readRegularFile(
  fileURLToPath(new URL('./icon-rgba.bin', import.meta.url)),
  ICON_SIZE * ICON_SIZE * 4,
);

const wholeCount = (count: number) => Math.max(0, Math.floor(count));
export const badgeLabel = (count: number): string => (count > 99 ? '99+' : String(wholeCount(count)));

interface Box {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  readonly radius?: number;
}

/** Fills whole pixels, without smoothing: a blurred number can't be read at this size. */
function fill(pixels: Uint8Array, size: number, { x, y, width, height, radius = 0 }: Box, colour: number[]): void {
  const scale = size / GRID;
  const beyond = (at: number, start: number, length: number) =>
    Math.max(start + radius - at, 0, at - (start + length - radius));
  const from = (start: number) => Math.max(0, Math.floor(start * scale));
  const to = (end: number) => Math.min(size, Math.ceil(end * scale));
  for (let row = from(y); row < to(y + height); row++) {
    const down = beyond((row + 0.5) / scale, y, height);
    for (let column = from(x); column < to(x + width); column++) {
      const across = beyond((column + 0.5) / scale, x, width);
      if (across ** 2 + down ** 2 <= radius ** 2) pixels.set(colour, (row * size + column) * 4);
    }
  }
}

export function badgePng(count: number, overlay = false, size = ICON_SIZE): Buffer {
  const pixels = new Uint8Array(size * size * 4);
  if (!overlay) {
    const near = (at: number) => Math.floor((at * ICON_SIZE) / size);
    for (let y = 0; y < size; y++) {
      for (let x = 0; x < size; x++) {
        const source = (near(y) * ICON_SIZE + near(x)) * 4;
        pixels.set(iconPixels.subarray(source, source + 4), (y * size + x) * 4);
      }
    }
  }
  if (wholeCount(count) > 0) drawBadge(pixels, size, badgeLabel(count), overlay);
  return encodePng(pixels, size);
}

function drawBadge(pixels: Uint8Array, size: number, label: string, overlay: boolean): void {
  const text = 8 * label.length - 2;
  const width = Math.max(18, text + 6);
  const x = overlay ? (GRID - width) / 2 : GRID - width;
  const y = overlay ? 5 : 13;
  fill(pixels, size, { x, y, width, height: 18, radius: 6 }, WHITE);
  fill(pixels, size, { x: x + 1, y: y + 1, width: width - 2, height: 16, radius: 5 }, RED);
  for (const [index, character] of [...label].entries()) {
    for (const [row, cells] of (GLYPH[character] ?? '').split(' ').entries()) {
      for (const [column, cell] of [...cells].entries()) {
        const left = x + (width - text) / 2 + 8 * index + 2 * column;
        if (cell === '1') fill(pixels, size, { x: left, y: y + 4 + 2 * row, width: 2, height: 2 }, WHITE);
      }
    }
  }
}

/** Draws only when the number or its language changed, or the window: a new one has no badge. */
export function createUnreadIndicator(parts: {
  readonly tray: Pick<Tray, 'setIcon'>;
  window(): Pick<ShellWindow, 'setBadge'> | undefined;
  readonly baseIcon: Uint8Array;
  readonly t: Translator;
}): (count: number) => void {
  const { t } = parts;
  let shownText = '';
  let shownOn: ReturnType<typeof parts.window>;
  return (count) => {
    const total = wholeCount(count);
    const some = total === 1 ? t('1 ungelesene Nachricht') : t('{count} ungelesene Nachrichten', { count: total });
    // The badge stops at 99+; a screen reader says the number.
    const words = total ? some : t('Keine ungelesenen Nachrichten');
    const window = parts.window();
    if (words === shownText && window === shownOn) return;
    shownText = words;
    shownOn = window;
    parts.tray.setIcon(total ? badgePng(total) : parts.baseIcon);
    window?.setBadge(total ? badgePng(total, true) : undefined, words);
  };
}
