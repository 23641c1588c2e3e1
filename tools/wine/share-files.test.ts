import assert from 'node:assert/strict';
import { lstatSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { shareFiles } from './share-files.ts';

const onWindows = process.platform === 'win32';
test('only Wine’s own folder gets links to its files, wherever links lead', { skip: onWindows }, (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'wine-'));
  t.after(() => rmSync(folder, { recursive: true }));
  const write = (path: string, text: string) => {
    mkdirSync(join(folder, path, '..'), { recursive: true });
    writeFileSync(join(folder, path), text);
  };
  write('library/kernel32.dll', 'library');
  const copy = 'drive_c/windows/system32/kernel32.dll';
  const others = ['home/Documents/kernel32.dll', 'drive_c/windows/kernel32.dll'];
  write(copy, 'library');
  write('home/Documents/kernel32.dll', 'library');
  write('drive_c/windows/kernel32.dll', 'of another length');
  mkdirSync(join(folder, 'drive_c/users/anna'), { recursive: true });
  for (const link of ['drive_c/users/anna/Documents', 'drive_c/windows/temp'])
    symlinkSync(join(folder, 'home/Documents'), join(folder, link));

  shareFiles(join(folder, 'drive_c'), join(folder, 'library'));
  const isLink = (path: string) => lstatSync(join(folder, path)).isSymbolicLink();
  assert.deepEqual([copy, ...others].map(isLink), [true, false, false]);
});
