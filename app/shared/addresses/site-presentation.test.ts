import assert from 'node:assert/strict';
import { test } from 'node:test';
import { clip } from './site-display.ts';
import { format } from './site-presentation.ts';

test('an address shows by a name and in short, and a private one only as its home', () => {
  const cases: [unknown, string, string, string, boolean][] = [
    ['https://www.example.org:8080/a', 'Ein Titel', 'Ein Titel', 'example.org:8080/a', false],
    ['https://example.org/ein/langer/pfad?utm_source=x', '', 'example.org', 'example.org/ein/lan…', false],
    ['https://example.org/', 'www.anders.example', 'example.org', 'example.org/', false],
    ['https://example.org/', 'anders.example/x', 'example.org', 'example.org/', false],
    ['https://example.org/', 'https%253A%252F%252Fa.example', 'example.org', 'example.org/', false],
    ['https://example.org/', 'Seite?id=5', 'example.org', 'example.org/', false],
    ['https://example.org/', 'Zeile\neins\u202e zwei', 'Zeile eins zwei', 'example.org/', false],
    ['https://www.ostrilo.example/', '', 'Tivora', 'ostrilo.example/', false],
    ['https://shop.example.org/login', 'Konto von Mira', 'example.org', 'example.org/', true],
    ['https://www.paypal.com/', 'Bank', 'paypal.com', 'paypal.com/', false],
    ['ftp://example.org/', 'x', 'Webseite', '', true],
    [null, '', 'Webseite', '', true],
  ];
  for (const [raw, title, name, address, restricted] of cases) {
    const shown = format(raw, title);
    assert.deepEqual([shown.name, shown.address, shown.restricted], [name, address, restricted], String(raw));
  }
});

test('characters are counted as people see them', () => {
  assert.equal(clip('🥾'.repeat(20)), '🥾'.repeat(20));
  assert.equal(clip('🥾'.repeat(21)), `${'🥾'.repeat(19)}…`);
});
