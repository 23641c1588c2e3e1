import assert from 'node:assert/strict';
import fs from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, test } from 'node:test';
import { copyExclusively } from '../../../platform/files/copy.ts';
import { listFolder } from '../../../platform/files/folders.ts';
import { killAtEachStep } from '../../../platform/files/killed-writer.ts';
import { readRegularFile } from '../../../platform/files/read-regular.ts';
import { writeFileSafely } from '../../../platform/files/safe-write.ts';
import { readSettings, SETTINGS_LIMIT, write } from './settings-store.ts';

let folder = '';
let file = '';
beforeEach(() => {
  folder = fs.mkdtempSync(join(tmpdir(), 'settings-'));
  file = join(folder, 'settings.json');
});
afterEach(() => fs.rmSync(folder, { recursive: true, force: true }));

const json = (name: string) => JSON.parse(fs.readFileSync(join(folder, name), 'utf8'));
const HELP = /Tivora hat kein Profil zurückgesetzt/;

test('the first start has nothing, and each save keeps the content before it', () => {
  assert.deepEqual(readSettings(file), {});
  write(file, { n: 1 });
  assert.deepEqual(fs.readdirSync(folder), ['settings.json']);
  write(file, { n: 2 });
  assert.deepEqual([json('settings.json'), json('settings.json.last-good')], [{ n: 2 }, { n: 1 }]);
  fs.rmSync(file);
  assert.deepEqual(readSettings(file), { n: 1 });
});

test('a damaged file is read from its last good copy, and kept aside once', () => {
  write(file, { n: 1 });
  write(file, { n: 2 });
  fs.writeFileSync(file, '{"n": ');
  assert.deepEqual(readSettings(file), { n: 1 });
  write(file, { n: 3 });
  fs.writeFileSync(file, '{"n": ');
  write(file, { n: 3 });
  const aside = fs.readdirSync(folder).filter((name) => name.startsWith('settings.json.unreadable-'));
  assert.deepEqual(
    aside.map((name) => fs.readFileSync(join(folder, name), 'utf8')),
    ['{"n": '],
  );
  assert.deepEqual([readSettings(file), json('settings.json.last-good')], [{ n: 3 }, { n: 1 }]);
});

test('what can’t be read safely is never reset', () => {
  fs.writeFileSync(file, '[]');
  assert.throws(() => readSettings(file), HELP);
  assert.equal(fs.readFileSync(file, 'utf8'), '[]');

  const other = join(folder, 'elsewhere');
  fs.writeFileSync(other, '{}');
  fs.rmSync(file);
  fs.symlinkSync(other, file);
  assert.throws(() => readSettings(file), HELP);
  assert.throws(() => write(file, { n: 1 }), /kein sicher lesbarer Datensatz/);
  assert.equal(fs.readFileSync(other, 'utf8'), '{}');
});

test('settings above the limit fail before any file is touched', () => {
  write(file, { n: 1 });
  assert.throws(() => write(file, { text: 'x'.repeat(SETTINGS_LIMIT) }), {
    message: 'Die Einstellungen sind zu groß.',
  });
  assert.deepEqual([readSettings(file), fs.readdirSync(folder).length], [{ n: 1 }, 1]);
});

test('killed at any step while it writes, the next start reads whole settings', () => {
  write(file, { n: 1 });
  const found = new Set<unknown>();
  killAtEachStep(
    (io) => {
      const files = { read: readRegularFile, copy: copyExclusively, list: listFolder };
      write(file, { n: 2 }, { ...files, write: (path, data) => writeFileSafely(path, data, io) });
    },
    () => {
      found.add(readSettings(file).n);
      fs.rmSync(file);
      // The settings must read even if only the copy is left.
      if (fs.existsSync(`${file}.last-good`)) found.add(readSettings(file).n);
      write(file, { n: 1 });
    },
  );
  assert.deepEqual([...found], [1, 2]);
});
