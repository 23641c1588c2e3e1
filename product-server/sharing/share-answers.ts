// Links to what everybody may see, and where each leads.
import { object, picklist, string } from 'valibot';
import { SHARE_KINDS, type ShareKind } from '../../app/shared/addresses/share-target.ts';
import { PRODUCT_HOST } from '../../app/shared/build-settings.ts';
import { GLOBAL_ROOM } from '../../app/shared/chat/global-room.ts';
import type { SERVER_ACTIONS, ServerActions } from '../../app/shared/server-actions.ts';
import type { LayerTarget } from '../../app/shared/workspace/workspace.ts';
import type { Answers } from '../actions.ts';
import { BLOCKED } from '../chat/blocked-people.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { COMMENT_PLACE, pageStart } from '../layers/comment-place.ts';
import { createSharedItems } from './public-items.ts';

type ShareAction = 'public-share-link' | 'public-share-resolve';
const share = object({ kind: picklist(SHARE_KINDS), id: string() });
const TITLE_LENGTH = 160;

const sharedItemGone = () => new Refused('Dieser geteilte Inhalt ist nicht verfügbar.', 404);

export function shareAnswers(
  ground: Ground,
): Answers<Pick<ServerActions, ShareAction>, Pick<typeof SERVER_ACTIONS, ShareAction>> {
  const { database } = ground;
  const { pages, contents, files } = ground.layers;
  const find = createSharedItems(ground);
  const comment = database.prepare(COMMENT_PLACE);
  const profileComment = database.prepare(
    `SELECT post AS item, (SELECT count(*) FROM people_comments WHERE post = said.post AND number < said.number
      AND author NOT IN ${BLOCKED}) AS position FROM people_comments AS said WHERE id = ?2`,
  );
  const postAuthor = database.prepare('SELECT author FROM people_posts WHERE id = ?');
  const message = database.prepare('SELECT room, scope, url FROM chat_messages WHERE id = ?');

  function layer(id: string, more: Partial<LayerTarget> = {}): LayerTarget {
    const { url, title } = pages.find(id);
    return { type: 'layer', id, item: '', url, title, ...more };
  }
  const content = (item: string, more: Partial<LayerTarget> = {}) =>
    layer(contents.find(item).layer, { item, ...more });
  const post = (item: string, more: Partial<LayerTarget> = {}): LayerTarget => ({
    type: 'profile',
    id: String(postAuthor.get(item)?.author),
    item,
    ...more,
  });
  /** Gives the comment with the start of the page that holds it. */
  function targetOfComment(row: Readonly<Record<string, unknown>> | undefined, comment: string) {
    return [String(row?.item), { comment, commentsOffset: pageStart(row?.position) }] as const;
  }
  function medium(id: string): LayerTarget {
    const file = files.find(id);
    if (file?.content) return content(file.content, { media: id });
    return file?.post ? post(file.post, { media: id }) : { type: 'profile', id: file?.owner ?? '', media: id };
  }
  function chat(id: string): LayerTarget {
    const row = message.get(id);
    if (row?.room === GLOBAL_ROOM) return { type: 'public-chat', scope: 'global', url: '', id };
    // Older messages don't know any more where they were said.
    if (!row?.url) throw sharedItemGone();
    return { type: 'public-chat', scope: row.scope === 'site' ? 'site' : 'page', url: String(row.url), id };
  }

  const TARGETS: Readonly<Record<ShareKind, (id: string, reader: string) => LayerTarget>> = {
    user: (id) => ({ type: 'profile', id }),
    'rating-user': (id) => ({ type: 'profile', id, rating: { kind: 'user', target: id } }),
    layer: (id) => layer(id),
    'rating-website': (id) => layer(id, { rating: { kind: 'website', target: id } }),
    content: (id) => content(id),
    'rating-content': (id) => content(id, { rating: { kind: 'content', target: id } }),
    comment: (id, reader) => content(...targetOfComment(comment.get(reader, id), id)),
    'profile-post': (id) => post(id),
    'rating-profile-post': (id) => post(id, { rating: { kind: 'profile-post', target: id } }),
    'profile-comment': (id, reader) => post(...targetOfComment(profileComment.get(reader, id), id)),
    media: medium,
    chat,
  };

  function resolve({ kind, id }: { readonly kind: ShareKind; readonly id: string }, reader = '') {
    const item = find(kind, id, undefined);
    if (!item) throw sharedItemGone();
    return { item, target: TARGETS[kind](id, reader) };
  }
  return {
    'public-share-link': {
      takes: share,
      run(what) {
        const { title, body, username } = resolve(what).item;
        const words = title || Array.from(body).slice(0, TITLE_LENGTH).join('') || username;
        const url = `https://${PRODUCT_HOST}/public-share.php?type=${what.kind}&id=${what.id}`;
        return { url, preview: { title: words } };
      },
    },
    'public-share-resolve': { takes: share, run: (what, { member }) => ({ target: resolve(what, member?.id).target }) },
  };
}
