// Which files the pages for people's own browsers are made of. All others are sent to nobody.
import { extname } from 'node:path';

const TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.txt': 'text/plain; charset=utf-8',
  '.png': 'image/png',
  '.woff2': 'font/woff2',
};
/** In bytes: longer files are sent to nobody. */
export const LONGEST = 8_388_608;

export const typeOf = (file: string): string | undefined => TYPES[extname(file)];

export const isSent = (file: string, size: number): boolean => typeOf(file) !== undefined && size <= LONGEST;
