import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ChatAction } from '../../app/shared/chat/chat-exchange.ts';
import { GLOBAL_ROOM } from '../../app/shared/chat/global-room.ts';
import type { MessagePage } from '../../app/shared/conversations/conversation-actions.ts';
import type { PublicKind } from '../../app/shared/moderation/public-parts.ts';
import type { ServerActions } from '../../app/shared/server-actions.ts';
import { askAt } from '../../tests/endpoint.ts';
import { layContent, layLayer } from '../../tests/layers.ts';
import { openPublicPlace } from '../../tests/public-things.ts';
import { openChat } from '../chat/actions.ts';

const url = 'https://shop.example/';

interface Laid {
  readonly id: string;
  /** Deletes it as whoever the token signs in. Gives the answer's status. */
  take(token: string | undefined): Promise<number>;
}

test('everybody takes away what is their business, and a copy of what was public stays', async (t) => {
  const { server, tokens, make, things: lay } = await openPublicPlace();
  t.after(server.connections.close);
  const chat = askAt<ChatAction>(openChat(server));

  const deletionBy = (action: keyof ServerActions, id: string, more: object = {}): Laid => ({
    id,
    take: async (token) => (await server.ask(action, { anonymous: false, id, ...more }, token)).status,
  });
  const tidied = (kind: PublicKind, id: string) => deletionBy('moderation-delete', id, { kind });

  async function message() {
    const conversation = await make('Author', 'conversation-create', { type: 'dm', username: 'Member' });
    await server.ask('message-send', { conversation, body: 'Hallo', files: [] }, tokens.Author);
    const { items } = (await server.ask('messages', { conversation }, tokens.Author)) as unknown as MessagePage;
    return deletionBy('message-delete', items?.at(-1)?.id ?? '', { conversation });
  }
  function deletedMessage(): Laid {
    const id = lay.said();
    const removal = { type: 'message-delete', room: GLOBAL_ROOM, id };
    return {
      id,
      async take(token) {
        const { session } = await chat('hello', {}, token);
        return (await chat('dispatch', { session, since: 0, message: removal }, token)).deleted ? 200 : 403;
      },
    };
  }

  const deletions: Readonly<Record<string, () => Laid | Promise<Laid>>> = {
    'own post': () => deletionBy('delete', lay.post()),
    'own comment': async () => deletionBy('comment-delete', await lay.comment()),
    'own profile post': async () => deletionBy('profile-post-delete', await lay.profilePost()),
    // The owner of the post below which it stands can do this, too.
    'own profile comment': async () => deletionBy('profile-comment-delete', await lay.profileComment()),
    'own public message': deletedMessage,
    'own private message': message,
    post: () => tidied('content', lay.post()),
    picture: async () => tidied('content', await lay.picture()),
    review: () => tidied('content', lay.review()),
    comment: async () => tidied('comment', await lay.comment()),
    stars: async () => tidied('rating', await lay.stars()),
    'public message': () => tidied('chat', lay.said()),
    'profile post': async () => tidied('profile-post', await lay.profilePost()),
    'profile comment': async () => tidied('profile-comment', await lay.profileComment()),
    'profile picture': async () => tidied('profile-media', await lay.portrait()),
    'post for friends': async () => tidied('profile-post', await lay.profilePost('friends')),
  };
  const copied = server.database.prepare('SELECT 1 FROM protected_copies WHERE target = ?');
  const statusesByThing: Record<string, string> = {};
  for (const [name, lay] of Object.entries(deletions)) {
    const statuses: number[] = [];
    for (const token of [undefined, tokens.Member, tokens.Author, tokens.Mod, tokens.Adm, tokens.Own]) {
      const thing = await lay();
      const status = await thing.take(token);
      statuses.push(status);
      const kept = status === 200 && name !== 'own private message';
      assert.equal(copied.get(thing.id) !== undefined, kept, `${name} ${statuses}`);
    }
    statusesByThing[name] = statuses.join(' ');
  }
  // The statuses are those of a guest, a member, the author, a moderator, an admin and an owner.
  assert.deepEqual(statusesByThing, {
    'own post': '401 403 200 403 403 403',
    'own comment': '401 403 200 403 403 403',
    'own profile post': '401 404 200 404 404 404',
    'own profile comment': '401 200 200 403 403 403',
    'own public message': '403 403 200 403 403 403',
    'own private message': '401 403 200 404 404 404',
    post: '401 403 403 200 200 200',
    picture: '401 403 403 403 200 200',
    review: '401 403 403 403 200 200',
    comment: '401 403 403 200 200 200',
    stars: '401 403 403 403 200 200',
    'public message': '401 403 403 403 200 200',
    'profile post': '401 403 403 200 200 200',
    'profile comment': '401 403 403 200 200 200',
    'profile picture': '401 403 403 403 200 200',
    'post for friends': '401 403 403 404 404 404',
  });
});

test('what is gone can’t be taken away again, and its copy is empty once the author has gone', async () => {
  const { server, tokens, author } = await openPublicPlace();
  const post = layContent(server, author, url);
  const remove = async () => (await server.ask('moderation-delete', { kind: 'content', id: post }, tokens.Mod)).status;
  assert.deepEqual([await remove(), await remove()], [200, 404]);
  const copies = server.database.prepare('SELECT count(*) AS count, count(record) AS whole FROM protected_copies');
  assert.deepEqual({ ...copies.get() }, { count: 1, whole: 1 });
  server.accounts.remove(author.id);
  assert.deepEqual({ ...copies.get() }, { count: 1, whole: 0 });
});

test('who deleted a post is told to its author alone, and only when it was somebody else', async () => {
  const { server, tokens, author } = await openPublicPlace();
  const told = async (name: string, id: string) => (await server.ask('get', { id }, tokens[name])).error;
  const [tidied, own] = [layContent(server, author, url), layContent(server, author, url)];
  await server.ask('moderation-delete', { kind: 'content', id: tidied }, tokens.Mod);
  await server.ask('delete', { anonymous: false, id: own }, tokens.Author);
  assert.deepEqual(
    [await told('Author', tidied), await told('Member', tidied), await told('Author', own)],
    [
      'Das Moderationsteam hat deinen Beitrag gelöscht.',
      'Dieser Beitrag wurde gelöscht.',
      'Dieser Beitrag wurde gelöscht.',
    ],
  );
});

test('what was said of a page goes with its stars, and all of it leaves a copy', async () => {
  const { server, tokens, make } = await openPublicPlace();
  const target = layLayer(server, url);
  const kinds = server.database.prepare('SELECT kind FROM protected_copies ORDER BY number');
  const review = { title: '', body: 'Guter Laden' };
  const rate = (values: object, words = review) =>
    make('Author', 'rating-set', { kind: 'website', target, values, review: words });
  async function takeBack(how: () => Promise<unknown>): Promise<unknown[]> {
    const before = kinds.all().length;
    await rate({ overall: 4 });
    const { items } = await server.ask('list', { layer: target, type: 'review', offset: 0 });
    const [{ id = '' } = {}] = items as { id?: string }[];
    await make('Member', 'comment', { content: id, parent: null, body: 'Finde ich auch' });
    await how();
    assert.equal((await server.ask('get', { id })).status, 404);
    return kinds
      .all()
      .slice(before)
      .map(({ kind }) => kind);
  }
  assert.deepEqual(await takeBack(() => rate({})), ['rating', 'content', 'comment']);
  assert.deepEqual(await takeBack(() => rate({ overall: 4 }, { title: '', body: '' })), ['content', 'comment']);
  const tidy = async () => {
    const { items } = await server.ask('moderation-list', { kind: 'rating', offset: 0 }, tokens.Own);
    return make('Own', 'moderation-delete', { kind: 'rating', id: (items as { id: string }[])[0]?.id });
  };
  assert.deepEqual(await takeBack(tidy), ['rating', 'content', 'comment']);
});
