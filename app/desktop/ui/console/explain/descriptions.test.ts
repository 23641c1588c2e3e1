import assert from 'node:assert/strict';
import { test } from 'node:test';
import { describe } from './descriptions.ts';

test('a title is explained by its own text, else by the first with which it begins', () => {
  assert.match(describe('Datenbank'), /^So lange haben/);
  assert.equal(describe('Datenbank · Dauer'), describe('Datenbank'));
  assert.match(describe('Datenbanken'), /^Dieser Bereich zeigt/);
  assert.match(describe('Projektchat'), /^Öffnet den vorhandenen/);
  assert.match(describe('Betriebsstatus · jetzt'), /^Dieser Bereich zeigt/);
  assert.match(describe('constructor'), /^Dieser Bereich zeigt/);
});
