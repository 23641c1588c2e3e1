import assert from 'node:assert/strict';
import { test } from 'node:test';
import { catalogue } from './catalog.ts';
import { sources } from './sources.ts';

const fields = (text: string) => [...text.matchAll(/\{([a-z]\w*)\}/gi)].map(([, name]) => name).sort();

test('every text has its three translations, with the same fields', () => {
  const wrong = Object.entries(catalogue()).filter(([german, entry]) => {
    const forms = Object.entries(entry);
    return (
      forms.map(([language]) => language).join() !== 'en,es,fr' ||
      forms.some(([, text]) => !text.trim() || fields(text).join() !== fields(german).join())
    );
  });
  assert.deepEqual(wrong, []);
});

test('no text stands in two files', () => {
  const seen = Object.values(sources).flatMap((file) => Object.keys(file));
  assert.deepEqual(
    seen.filter((text, index) => seen.indexOf(text) !== index),
    [],
  );
});
