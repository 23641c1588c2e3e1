// Two people meet in a chat, and learn from each other's profiles what each of them wants to tell.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { versionOf } from '../app/shared/changed-elsewhere.ts';
import { layAccount } from './accounts.ts';
import { type MemoryApp, openApp, openServer, through } from './memory-app.ts';
import { askFrom } from './saved-pages.ts';

const PAGE = 'shop.example/schuhe';
const PIXEL = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
);

test('somebody found in a chat becomes a friend, tells more, and is gone once they block', async (t) => {
  const server = await openServer(t, 'shop.example');
  async function signedIn(username: string): Promise<MemoryApp> {
    const app = await openApp(t, { server });
    const { email, password } = await layAccount(server, username);
    await through(app, () => app.call('sign-in', { action: 'login', email, password }));
    await app.until(({ account, connected }) => account && connected);
    await app.call('add-page', PAGE);
    return app;
  }
  const [mira, tomek] = [await signedIn('mira'), await signedIn('tomek')];
  const [asMira, asTomek] = [askFrom(mira), askFrom(tomek)];

  const dropFile = { name: 'ich.png', type: 'image/png', bytes: new Uint8Array(PIXEL) };
  const picture = await mira.call('upload', { profileKind: 'avatar', dropFile });
  assert.ok(picture.ok && 'file' in picture, JSON.stringify(picture));
  const { profile: own } = await asMira('profile-get', { self: true });
  assert.ok(own.relationship !== 'blocked' && own.settings);
  const { fields, visibility } = own.settings;
  await asMira('profile-save', {
    profile: {
      ...own.settings,
      avatar: picture.file,
      fields: { ...fields, bio: 'Boote', city: 'Pirna' },
      visibility: { ...visibility, city: 'friends' },
    },
    since: versionOf(own.settings),
  });
  const { settings } = await asMira('xp-state', {});
  await asMira('xp-save', { mail: true, since: versionOf(settings) });
  const { id: post } = await asMira('profile-post-save', { body: 'Wer rudert mit?', audience: 'friends', files: [] });

  const room = await mira.until(({ rooms }) => rooms.find(({ scope, count }) => scope === 'page' && count === 2));
  await mira.call('send-message', { text: 'Passen die?', room: room.id });
  await tomek.call('select-room', room.id);
  const { id, accountId: user = '' } = await tomek.until(({ messages }) =>
    messages.find(({ text }) => text === 'Passen die?'),
  );

  /** What Tomek learns of her. */
  async function visibleProfile() {
    const { profile } = await asTomek('profile-get', { user });
    const posts = await asTomek('profile-posts', { user, offset: 0 }).then(
      ({ items }) => items.map(({ body }) => body),
      () => [],
    );
    const picture = 'avatar' in profile ? profile.avatar : '';
    return [profile.relationship, profile.fields.bio, profile.fields.city, picture, ...posts];
  }
  assert.deepEqual(await visibleProfile(), ['', 'Boote', undefined, picture.file]);

  await asTomek('friendship', { user, operation: 'request' });
  const [friendRequest] = (await asMira('friendships', { offset: 0 })).items;
  assert.deepEqual([friendRequest?.username, friendRequest?.relationship], ['tomek', 'incoming']);
  await asMira('friendship', { user: friendRequest?.id ?? '', operation: 'accept' });
  assert.deepEqual(await visibleProfile(), ['friends', 'Boote', 'Pirna', picture.file, 'Wer rudert mit?']);

  await asTomek('profile-comment', { post, body: 'Ich!', asModerator: false });
  const { items: comments } = await asMira('profile-comments', { post, offset: 0 });
  assert.deepEqual(
    comments.map(({ username, body }) => `${username}: ${body}`),
    ['tomek: Ich!'],
  );

  await asMira('block', { username: 'tomek', value: true });
  assert.deepEqual(await visibleProfile(), ['blocked', undefined, undefined, '']);
  await assert.rejects(asTomek('profile-comment', { post, body: 'Hallo?', asModerator: false }));
  assert.deepEqual((await asMira('profile-comments', { post, offset: 0 })).items, []);

  await tomek.call('workspace', { chatMode: 'guest' });
  const guest = await tomek.until(({ connected, selfId }) => connected && selfId);
  await mira.call('guest-contact', { operation: 'block', peer: `g:${guest}`, value: true });

  // As a guest she has another list in the chats, and still reads nothing there of whom her account has blocked.
  await mira.call('workspace', { chatMode: 'guest' });
  await mira.until(({ connected }) => connected);
  const hidden = await mira.call('guest-contact', { operation: 'blocked' });
  assert.deepEqual(hidden, { ok: true, items: [{ target: `u:${friendRequest?.id}` }, { target: `g:${guest}` }] });
  assert.deepEqual(await mira.call('delete-message', { id, room: room.id }), { ok: true }, 'said with her account');
});
