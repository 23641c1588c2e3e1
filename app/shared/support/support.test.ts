// What may go along with feedback, and which messages of the operators a page takes.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { diagnostics } from './feedback-diagnostics.ts';
import { normalized, safeLink } from './service-messages.ts';

test('of what a page knows, feedback takes the named facts, each within its bounds', () => {
  assert.deepEqual(diagnostics(), { schema: 1, plugins: [] });
  const plugin = { browser: 'Brave', version: 'x'.repeat(50) };
  const given = {
    schema: 2,
    os: 'Win\n32',
    language: 'd'.repeat(200),
    width: 1920.5,
    height: '1080',
    screenWidth: -1,
    screenHeight: 32_769,
    scale: Number.POSITIVE_INFINITY,
    plugins: [plugin, { name: 'Edge' }, { browser: { toString: 1 } }, ...Array(10).fill(plugin)],
    url: 'https://bank.example',
  };
  const { plugins, ...facts } = diagnostics(given);
  assert.deepEqual(facts, { schema: 1, os: 'Win32', language: 'd'.repeat(120), width: 1920.5 });
  assert.equal(plugins.length, 12);
  assert.deepEqual(plugins.slice(0, 3), [
    { browser: 'Brave', version: 'x'.repeat(40) },
    { browser: '', version: '' },
    { browser: '', version: '' },
  ]);
});

test('a message leads to our own public pages or is none at all', () => {
  const host = 'https://www.ostrilo.example';
  for (const [link, address] of [
    ['/ANLEITUNG.fr.html#browser-schalter', `${host}/ANLEITUNG.fr.html#browser-schalter`],
    ['konto.html', `${host}/konto.html`],
    [`${host}/app/`, `${host}/app/`],
    ['/', `${host}/`],
    ['/konto.html?mode=login', null],
    [`/konto.html#${'a'.repeat(81)}`, null],
    ['/konto.html.exe', null],
    [`${host}:444/`, null],
    ['https://mira@www.ostrilo.example/', null],
    ['//bank.example/konto.html', null],
    ['javascript:alert(1)', null],
  ] as const) {
    assert.equal(safeLink(link), address, link);
    const row = { id: 'a'.repeat(32), kind: 'manual', severity: 'info', title: 'x', body: 'y', expires: 1 };
    const message = normalized({ ...row, action: { kind: 'link', href: link } });
    assert.deepEqual(message?.action, address === null ? undefined : { kind: 'link', href: address });
  }
});
