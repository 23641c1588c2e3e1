import assert from 'node:assert/strict';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { fileSecrets } from '../../../platform/system/key-secrets.ts';
import { createDraftRequests } from './draft-requests.ts';
import { createDraftVault } from './draft-vault.ts';

const DAY = 24 * 60 * 60 * 1000;

function open(t: { after(run: () => void): void }) {
  const folder = mkdtempSync(join(tmpdir(), 'drafts-'));
  t.after(() => rmSync(folder, { recursive: true, force: true }));
  const clock = { now: 100 * DAY };
  const vault = createDraftVault(join(folder, 'drafts'), fileSecrets(folder), () => clock.now);
  const files = () => {
    const [owner] = readdirSync(join(folder, 'drafts'));
    const path = join(folder, 'drafts', String(owner));
    return readdirSync(path).map((name) => join(path, name));
  };
  return { vault, clock, files };
}

test('drafts come back newest first, each owner their own, and no file shows a word', (t) => {
  const { vault, clock, files } = open(t);
  vault.write('mira', { key: 'chat:1', value: { text: 'Guten Morgen' } });
  clock.now += 1;
  vault.write('mira', { key: 'chat:2', value: 'Hallo' });
  clock.now += 1;
  vault.write('mira', { key: 'chat:1', value: { text: 'Guten Abend' } });
  assert.deepEqual(
    vault.list('mira').map(({ key, value }) => [key, value]),
    [
      ['chat:1', { text: 'Guten Abend' }],
      ['chat:2', 'Hallo'],
    ],
  );
  assert.deepEqual(vault.list('jonas'), []);
  assert.ok(files().every((file) => !readFileSync(file).includes('Abend')));

  vault.write('mira', { key: 'chat:1', value: null });
  vault.write('mira', { key: 'never there', value: null });
  assert.equal(vault.list('mira').length, 1);
});

test('a draft is kept for thirty days after its last change, a damaged file for another day', (t) => {
  const { vault, clock, files } = open(t);
  vault.write('mira', { key: 'damaged', value: 'x' });
  const [damaged = ''] = files();
  writeFileSync(damaged, 'no longer sealed');
  vault.write('mira', { key: 'old', value: 'x' });
  clock.now += 30 * DAY;
  assert.equal(vault.list('mira').length, 1);
  clock.now += 1;
  assert.equal(vault.list('mira').length, 0);
  assert.deepEqual(files(), [damaged]);
  assert.deepEqual([vault.ended('mira'), vault.ended('jonas')], [['old'], []]);
  // Sent or deleted by a window that still had it.
  vault.write('mira', { key: 'old', value: null });
  assert.deepEqual(vault.ended('mira'), []);
});

test('what is refused leaves everything as it was', (t) => {
  const { vault, clock } = open(t);
  const texts = (size: number) => 'x'.repeat(size - JSON.stringify({ key: 'k', value: '', at: clock.now }).length);
  for (const [item, error] of [
    [{ key: '', value: 1 }, 'Ungültiger Entwurf.'],
    [{ key: 'k'.repeat(241), value: 1 }, 'Ungültiger Entwurf.'],
    [{ key: 'k', value: texts(2 ** 21 + 1) }, 'Der Entwurf ist zu groß.'],
  ] as const) {
    assert.throws(() => vault.write('mira', item), { message: error });
  }
  for (let each = 1; each < 200; each++) vault.write('mira', { key: `k${each}`, value: each });
  vault.write('mira', { key: 'k', value: texts(2 ** 21) });
  assert.throws(() => vault.write('mira', { key: 'more', value: 1 }), {
    message: 'Bitte zuerst ältere Entwürfe löschen.',
  });
  vault.write('mira', { key: 'k', value: 'the same one again' });
  clock.now += 31 * DAY;
  vault.write('mira', { key: 'more', value: 1 });
  assert.equal(vault.list('mira').length, 1);
});

test('without a secret storage nothing is stored, and a page of another profile writes nothing', async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'drafts-'));
  t.after(() => rmSync(folder, { recursive: true, force: true }));
  const closed = createDraftVault(folder, { ...fileSecrets(folder), available: () => false });
  assert.deepEqual(closed.list('mira'), []);
  assert.throws(() => closed.write('mira', { key: 'k', value: null }));

  const vault = createDraftVault(folder, fileSecrets(folder));
  const { 'save-draft': save } = createDraftRequests(vault, () => 'mira');
  const write = (profile: string) => save.run({ profile, key: 'k', value: 'x' }, 'main');
  assert.equal((await write('jonas')).ok, false);
  assert.deepEqual(vault.list('mira'), []);
  assert.equal((await write('mira')).ok, true);
});
