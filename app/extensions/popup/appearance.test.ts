import assert from 'node:assert/strict';
import { test } from 'node:test';
import { readAppearance } from './appearance.ts';
import { contrast, validateAppearance } from './appearance-rules.ts';

test('one fault refuses the whole document', () => {
  const notice = (text: string) => ({ notices: { de: { tip: text } } });
  for (const [document, good] of [
    [{}, true],
    [{ palette: null, layout: null, notices: null }, true],
    [{ palette: { accent: '#4A2B66' }, layout: { corners: 'square' } }, true],
    [{ ...notice('Schau auf tivora.example'), schema: 2 }, false],
    [{ more: 1 }, false],
    [{ palette: [] }, false],
    [{ palette: { accent: '#8080ff' }, ...notice('Gut') }, false],
    [{ palette: { accent: 'purple' } }, false],
    [{ layout: { corners: 'round' } }, false],
    [{ layout: { corners: ['soft'] } }, false],
    [{ notices: { it: {} } }, false],
    [{ notices: { de: null } }, false],
    [notice('a'.repeat(160)), true],
    [notice('a'.repeat(161)), false],
    [notice('Zwei\nZeilen'), false],
    [notice('Schau auf HTTPS://tivora.example'), false],
    [notice('Schau auf www.tivora.example'), false],
    [notice('<b>'), false],
    [notice('a\u202eb'), false],
  ] as const) {
    assert.equal(validateAppearance({ schema: 1, ...document }) !== undefined, good, JSON.stringify(document));
  }
  assert.deepEqual(
    validateAppearance({ schema: 1, palette: { accent: '#4a2b66' }, notices: { fr: { title: ' Oui ' } } }),
    {
      schema: 1,
      palette: { accent: '#4a2b66', highlight: '#08747b', surface: '#edf8fd' },
      layout: { density: 'comfortable', corners: 'soft', noticePosition: 'top' },
      notices: { fr: { title: 'Oui' } },
    },
  );
  assert.equal(contrast('#ffffff', '#633783').toFixed(1), '8.7');
});

test('a download is read only when it is a short JSON text', async () => {
  const read = (body: string, type = 'application/json; charset=utf-8', status = 200) =>
    readAppearance(
      async () => new Response(body, { status, headers: { 'Content-Type': type } }),
      new AbortController().signal,
    ).then(
      (found) => found?.schema,
      () => 'failed',
    );
  assert.equal(await read('{"schema":1}'), 1);
  assert.equal(await read('{"schema":1}', 'text/plain'), undefined);
  assert.equal(await read('{"schema":1}', undefined, 404), undefined);
  assert.equal(await read(`{"schema":1}${' '.repeat(8181)}`), 'failed');
  assert.equal(await read('{"schema"'), 'failed');
});
