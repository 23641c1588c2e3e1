import assert from 'node:assert/strict';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { temporary } from '../../../tests/temporary.ts';
import { createInventory } from './inventory.ts';

test('backups that nobody can read are not taken for none', async () => {
  const place = temporary();
  const state = async () => (await createInventory(place)()).state;
  assert.equal(await state(), 'missing');
  mkdirSync(join(place, 'blocks'));
  assert.equal(await state(), 'ok');
  writeFileSync(join(place, 'manifests'), 'no folder');
  assert.equal(await state(), 'unreadable');
});
