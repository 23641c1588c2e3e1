import assert from 'node:assert/strict';
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';
import { test } from 'node:test';
import { catalogue } from '../app/shared/texts/catalog.ts';
import type { Text } from '../app/shared/texts/sources.ts';
import { rendererPath } from '../app/shared/updates/bundle-rules.ts';
import { buildPages } from './build.ts';
import { buildWeb } from './build-web.ts';

test('every file that the build makes may travel in an interface bundle', async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'build-'));
  t.after(() => rmSync(folder, { recursive: true }));
  await buildPages(folder);
  const files = readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => relative(folder, join(entry.parentPath, entry.name)).replaceAll('\\', '/'));
  assert.ok(files.includes('desktop/ui/index.html'));
  const licences = readFileSync(join(folder, 'desktop/ui/vendor/licences.txt'), 'utf8');
  assert.match(licences, /SIL OPEN FONT LICENSE[\s\S]*lit-html/i);
  assert.deepEqual(
    files.filter((file) => !rendererPath(file)),
    [],
  );
});

test('a page on the web carries the texts that it can show, and not those of the whole app', async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'build-'));
  t.after(() => rmSync(folder, { recursive: true }));
  await buildWeb(folder);
  const script = (name: string) => readFileSync(join(folder, name), 'utf8');
  const has = (name: string, german: Text) => script(name).includes(catalogue()[german]?.fr ?? german);
  const texts = [
    'Passwort vergessen?',
    'Dieser Benutzername ist schon vergeben.',
    'Updates behalten Einstellungen und Browser-Kopplungen.',
  ] as const;
  assert.deepEqual(
    texts.map((german) => has('konto.js', german)),
    [true, true, false],
  );
  assert.ok(script('guide.js').length < script('konto.js').length);
});
