// One of everything that members publish, as the server has it: `const { things } = await openPublicPlace()`, then `things.comment()`.
import assert from 'node:assert/strict';
import { GLOBAL_ROOM } from '../app/shared/chat/global-room.ts';
import type { ServerActions } from '../app/shared/server-actions.ts';
import { openMessages } from '../product-server/chat/messages.ts';
import { openLayers } from '../product-server/server-actions.ts';
import { layAccount } from './accounts.ts';
import { type LoneEndpoint, openAlone } from './endpoint.ts';
import { layContent, layMedia } from './layers.ts';

const url = 'https://shop.example/';
export const PICTURE = Buffer.from('GIF89a');

export type PublicServer = LoneEndpoint<keyof ServerActions>;

export async function openPublicPlace() {
  const server: PublicServer = openAlone(openLayers, ['Mod=moderator', 'Adm=admin', 'Own=owner']);
  const tokens: Record<string, string> = {};
  for (const name of ['Member', 'Author', 'Mod', 'Adm', 'Own']) {
    tokens[name] = server.accounts.signIn((await layAccount(server, name)).id).token;
  }
  const author = server.memberOf(tokens.Author ?? '') ?? assert.fail();
  const ask = (name: string, action: keyof ServerActions, fields: object = {}) =>
    server.ask(action, { anonymous: false, asModerator: false, ...fields }, tokens[name]);
  const make = async (name: string, action: keyof ServerActions, fields: object) =>
    String((await ask(name, action, fields)).id);
  return { server, tokens, author, ask, make, things: thingsOf(server, author.id, make) };
}

/** Each function makes one thing, and gives its id. */
function thingsOf(
  server: PublicServer,
  author: string,
  make: (name: string, action: keyof ServerActions, fields: object) => Promise<string>,
) {
  const messages = openMessages(server);
  let count = 0;
  const post = () => layContent(server, { id: author }, url);
  const profilePost = (audience = 'public', name = 'Author') =>
    make(name, 'profile-post-save', { body: `${count++}`, audience, files: [] });
  return {
    post,
    review: () => {
      const by = { id: author };
      const layer = layContent(server, by, `https://shop${count++}.example/`, { type: 'review', rating: 4 });
      const what = { kind: 'website', target: server.layers.contents.find(layer).layer } as const;
      server.layers.ratings.rate(what, author, { overall: 4 });
      return layer;
    },
    picture: async () => (await layMedia(server, { id: author }, url, PICTURE)).content,
    comment: () => make('Author', 'comment', { content: post(), parent: null, body: `Hallo ${count++}` }),
    async stars() {
      const target = layContent(server, { id: (await layAccount(server, `Rated${count++}`)).id }, url);
      await make('Author', 'rating-set', { kind: 'content', target, values: { clear: 2 } });
      return String(server.database.prepare('SELECT id FROM rating_names WHERE target = ?').get(target)?.id);
    },
    profilePost,
    profileComment: async () =>
      make('Author', 'profile-comment', { post: await profilePost('public', 'Member'), body: 'Ja' }),
    portrait: () =>
      server.layers.files.store(async (id, file) => {
        await file.writeFile(PICTURE);
        const place = { owner: author, request: null, draft: null, content: null, profileKind: 'avatar' } as const;
        server.layers.files.add({ ...place, id, mime: 'image/gif', name: 'Ich', size: 6, width: null, height: null });
        const account = server.accounts.find(author) ?? assert.fail();
        const profile = { ...server.people.profiles.of(account), avatar: id };
        const { token } = server.accounts.signIn(author);
        assert.equal((await server.ask('profile-save', { anonymous: false, profile }, token)).status, 200);
        return id;
      }),
    said(by = { name: 'Author', person: `u:${author}` }) {
      return String(JSON.parse(messages.add(GLOBAL_ROOM, { sender: 'me', ...by }, 'Hallo')).id);
    },
  };
}
