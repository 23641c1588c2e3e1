import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AppState } from '../../../shared/app-state.ts';
import { openPreferences } from './preferences.ts';

const state = (rendererPrefs: Record<string, string>, migratePreferences = false) =>
  ({ profileKey: 'mira', rendererPrefs, migratePreferences }) as unknown as AppState;

test('old values of the page move once, and never over the profile’s own', async () => {
  const writes: string[][] = [];
  const old = new Map([
    ['tivora-frame-v1', '{"sizes":{}}'],
    ['chat-split', '0.62'],
  ]);
  const storage = { getItem: (key: string) => old.get(key) ?? null };
  const preferences = await openPreferences(state({ 'chat-split': '0.4' }, true), storage, async (write) => {
    writes.push(Object.values(write));
    return { ok: true };
  });
  assert.deepEqual(writes, [
    ['mira', 'tivora-frame-v1', '{"sizes":{}}'],
    ['mira', 'migration-complete', ''],
  ]);
  assert.equal(preferences.getItem('chat-split'), '0.4');
});

test('the language changes when it is stored, everything else at once', async () => {
  let answer = async (): Promise<{ ok: boolean }> => ({ ok: false });
  const preferences = await openPreferences(state({}), { getItem: () => null }, () => answer());
  assert.deepEqual(await preferences.setItem('tivora-app-language-v1', 'fr'), { ok: false });
  assert.equal(preferences.getItem('tivora-app-language-v1'), null);
  void preferences.setItem('chat-split', 0.5);
  assert.equal(preferences.getItem('chat-split'), '0.5');
  answer = async () => ({ ok: true });
  await preferences.setItem('tivora-app-language-v1', 'fr');
  assert.equal(preferences.getItem('tivora-app-language-v1'), 'fr');
});
