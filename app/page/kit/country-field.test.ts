import assert from 'node:assert/strict';
import { test } from 'node:test';
import { countries, countryName } from './country-field.ts';

test('a country keeps its German name, whatever language shows it', () => {
  const english = countries('en');
  assert.equal(english.length, 249);
  assert.deepEqual(
    english.find(({ code }) => code === 'AT'),
    { code: 'AT', name: 'Österreich', label: 'Austria' },
  );
  assert.ok(english.findIndex(({ code }) => code === 'AT') < english.findIndex(({ code }) => code === 'DE'));
  assert.deepEqual(['de', 'DE', 'Deutschland', 'Atlantis', ''].map(countryName), [
    ...Array(3).fill('Deutschland'),
    'Atlantis',
    '',
  ]);
});
