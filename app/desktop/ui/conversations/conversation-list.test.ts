// Somebody with more conversations than the window draws.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openPage, someState } from '../../../../tests/page.ts';
import { until } from '../../../../tests/waiting.ts';
import type { AvatarTarget } from '../../../shared/layers/layer-contents.ts';

const OWN = { user: 'f'.repeat(32), username: 'Mira', status: 'active' };
const others = Array.from({ length: 300 }, (_, number) => ({
  user: String(number).padStart(32, '0'),
  username: `person${number}`,
  status: 'active',
}));
const displayNameOf = (username: string) => (username === 'person234' ? 'Bergfee' : '');

test('everybody in a long list is found by both their names, and reached by keys', async (t) => {
  const state = someState({
    account: { id: OWN.user, username: 'Mira' } as never,
    mainView: 'messages',
    workspace: { ...someState().workspace, slots: ['websites', 'inbox'], split: true, privateMode: 'split' },
  });
  const alone = await openPage(state);
  t.after(alone.close);
  const { page } = alone;
  const items = others.map((other, number) => ({
    id: `c${String(number).padStart(31, '0')}`,
    type: 'dm',
    name: '',
    members: [OWN, other],
    status: 'active',
    unread: 0,
    activity: 1_700_000_000 - number,
  }));
  alone.answers['layer-request'] = ({ action, targets }: { action: string; targets: readonly AvatarTarget[] }) => {
    if (action === 'conversations') return { ok: true, items };
    if (action !== 'avatars') return { ok: true, items: [] };
    const asked = ({ user, username }: (typeof others)[number]) =>
      targets.some((target) => target.user === user || target.username === username);
    const told = others.filter(asked).map(({ user: id, username }) => {
      return { id, username, displayName: displayNameOf(username), avatar: '' };
    });
    return { ok: true, items: told };
  };
  await alone.push({ ...state, layers: { ...state.layers, unread: 1 } as never });
  const rows = page.locator('#conversation-list .talk');
  await rows.first().waitFor();
  const field = page.locator('.inbox-search input');
  for (const name of ['bergfee', 'person234']) {
    await field.fill(name);
    await until(async () => (await rows.count()) === 1);
    await rows.getByText('Bergfee').waitFor();
  }
  await field.fill('');
  await until(async () => (await rows.count()) > 5);
  assert.ok((await rows.count()) < 100);

  await rows.first().focus();
  for (const key of ['End', 'ArrowUp', 'ArrowUp']) await page.keyboard.press(key);
  assert.equal(await page.evaluate(() => document.activeElement?.querySelector('b')?.textContent), 'person297');
  assert.equal(await page.evaluate(() => document.activeElement?.closest('li')?.ariaPosInSet), '298');
});
