import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openAlone } from '../../tests/endpoint.ts';
import { openLayers } from '../server-actions.ts';

test('whoever has blocked 2,000 people hears so, and can go on once one of them is let off', () => {
  const { blockedPeople } = openAlone(openLayers);
  const block = (number: number, on = true) => blockedPeople.set('u:mira', `g:${number}`, on);
  for (let number = 0; number < 2000; number++) block(number);
  assert.throws(() => block(2000), /schon 2.000 Personen/);
  block(7);
  block(7, false);
  block(2000);
  assert.equal(blockedPeople.of('u:mira').length, 2000);
});
