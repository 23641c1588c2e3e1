import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ChatMessage } from '../../../shared/chat/chat-protocol.ts';
import { type ContentTarget, isDeletable, isPublic, isTarget, ownMessage, readerKey } from './content-target.ts';

const id = 'a'.repeat(32);
const layer = 'a'.repeat(64);
const own = { canDelete: true, onDelete: async () => {} };
const member = {
  account: { id, username: 'Mira' },
  anonymous: false,
  selfId: 'me',
  config: { serverUrl: 's' },
} as never;
const guest = { account: null, anonymous: false, selfId: id, config: { serverUrl: 's' } } as never;
/** Signed in, and yet a guest in the chats. */
const hidden = { account: { id }, anonymous: false, selfId: id, config: { serverUrl: 's' } } as never;
const anonymous = { account: { id }, anonymous: true, selfId: id, config: { serverUrl: 's' } } as never;

test('each kind has its names, and what is said among some people is never public', () => {
  const cases: readonly (readonly [ContentTarget, named: boolean, everybody: boolean])[] = [
    [{ kind: 'rating-website', id: layer, public: true }, true, true],
    [{ kind: 'layer', id, public: true }, false, true],
    [{ kind: 'content', id: layer, public: true }, false, true],
    [{ kind: 'content', id: id.toUpperCase(), public: true }, false, true],
    [{ kind: 'gift' as never, id, public: true }, false, true],
    [{ kind: 'content', id }, true, false],
    [{ kind: 'profile-post', id, audience: 'public' }, true, true],
    [{ kind: 'profile-post', id, public: true, audience: 'friends' }, true, false],
    [{ kind: 'profile-comment', id, public: true, private: true }, true, false],
    [{ kind: 'media', id, public: true, conversationId: id }, true, false],
    [{ kind: 'private-chat', id, public: true, audience: 'public' }, true, false],
  ];
  for (const [target, named, everybody] of cases) {
    assert.deepEqual([isTarget(target), isPublic(target)], [named, everybody], JSON.stringify(target));
  }
});

test('only who wrote something takes it back, and a guest only their own public messages', () => {
  const said = { id, room: layer, sender: id, name: 'Gast', text: '', at: 0 };
  const proven = { ...said, guestId: `g:${id}`, ownerProof: layer };
  const cases: readonly (readonly [ChatMessage, member: boolean, guest: boolean, hidden: boolean])[] = [
    [said, false, false, false],
    [proven, false, true, true],
    [{ ...proven, ownerProof: 'x' }, false, false, false],
    [{ ...proven, sender: 'b'.repeat(32) }, false, false, false],
    [{ ...said, accountId: id }, true, false, true],
    [{ ...proven, accountId: 'b'.repeat(32) }, false, false, false],
  ];
  for (const [message, ...expected] of cases) {
    const deletable = [member, guest, hidden].map((reader) =>
      isDeletable(reader, { kind: 'chat', id, ...own, ...ownMessage(reader, message) }),
    );
    assert.deepEqual(deletable, expected, JSON.stringify(message));
  }
  assert.equal(isDeletable(guest, { kind: 'comment', id, ...own, guestOwn: true, ownerSender: id }), false);
  assert.equal(isDeletable(anonymous, { kind: 'content', id, ...own }), false);
  assert.equal(new Set([member, guest, anonymous].map(readerKey)).size, 3);
});
