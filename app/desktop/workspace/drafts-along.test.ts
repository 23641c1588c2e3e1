import assert from 'node:assert/strict';
import { test } from 'node:test';
import { fileSecrets } from '../../../platform/system/key-secrets.ts';
import { layAccount } from '../../../tests/accounts.ts';
import { openApp, openServer, through } from '../../../tests/memory-app.ts';
import { temporary } from '../../../tests/temporary.ts';
import { MOST_DRAFTS } from '../../shared/workspace/words-draft.ts';
import { createDraftVault } from './draft-vault.ts';
import { createDraftsAlong } from './drafts-along.ts';

test('what a guest has typed since the last change of account comes along, and nothing else', () => {
  const clock = { now: 1_800_000_000_000 };
  const now = () => clock.now++;
  const vault = createDraftVault(temporary(), fileSecrets(temporary()), now);
  const texts = (owner: string) => vault.list(owner).map(({ value }) => (value as { text?: string }).text ?? value);
  const write = (owner: string, key: string, text: string) => vault.write(owner, { key, value: { text } });

  write('guest', 'chat:one', 'Von gestern');
  write('mira', 'global', 'Von Mira');
  // The computer starts, and only later learns what time it is.
  clock.now -= 7_200_000;
  const along = createDraftsAlong(vault);
  write('guest', 'chat:two', 'Wie ist der Weg?');
  clock.now += 7_200_000;
  write('guest', 'global', 'Hallo zusammen');
  along.changed('guest', 'mira');
  assert.deepEqual(texts('mira').sort(), ['Hallo zusammen', 'Von Mira', 'Wie ist der Weg?']);
  assert.deepEqual(vault.list('mira').find(({ key }) => key === 'global')?.value, { text: 'Von Mira' });
  assert.deepEqual(texts('guest'), ['Von gestern']);

  // Words that have left the field are the guest's, whatever becomes of them.
  const sent = [{ id: 'a'.repeat(32), text: 'Als Gast', files: [], after: 0, behind: 0 }];
  vault.write('guest', { key: 'chat:three', value: { text: 'Und nun', sent } });
  vault.write('guest', { key: 'chat:four', value: { text: '', sent } });
  along.changed('guest', 'lea');
  assert.deepEqual(texts('lea'), ['Und nun']);
  for (const key of ['chat:three', 'chat:four'])
    assert.deepEqual(vault.read('guest', key)?.value, { text: '', sent }, key);

  // After signing out, a member's words stay with them, and the next account gets only what the next guest wrote.
  along.changed(undefined, 'guest');
  along.changed('guest', 'jonas');
  assert.deepEqual(texts('jonas'), []);

  // An account with as many drafts as there may be takes these, too.
  for (let at = 0; at < MOST_DRAFTS; at++) write('tomek', `chat:${at}`, 'Von Tomek');
  along.changed(undefined, 'guest');
  write('guest', 'global', 'Moin');
  along.changed('guest', 'tomek');
  assert.deepEqual([texts('tomek').length, texts('tomek')[0]], [MOST_DRAFTS + 1, 'Moin']);
});

test('whoever signs in to send what they wrote as a guest finds it there', async (t) => {
  const server = await openServer(t, 'shop.example');
  const app = await openApp(t, { server });
  const { profileKey: profile } = await app.state();
  await app.call('save-draft', { profile, key: 'global', value: { text: 'Hallo zusammen' } });
  const { email, password } = await layAccount(server, 'Mira');
  await through(app, () => app.call('sign-in', { action: 'login', email, password }));
  const { items = [] } = (await app.call('drafts')) as { items?: readonly { readonly value: unknown }[] };
  assert.deepEqual(
    items.map(({ value }) => value),
    [{ text: 'Hallo zusammen', asGuest: true }],
  );
});
