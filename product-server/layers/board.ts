// Reads what stands on a board, as each reader sees it.
import type { BoardActions } from '../../app/shared/layers/board-actions.ts';
import {
  COMMENT_PAGE,
  type ContentType,
  type Discussion,
  type LayerComment,
  type LayerContent,
} from '../../app/shared/layers/layer-contents.ts';
import { BLOCKED } from '../chat/blocked-people.ts';
import type { Ground, Member } from '../endpoint.ts';
import { mediaFileIn } from '../media-file.ts';
import type { Badges } from '../membership/badges.ts';
import type { Rows } from '../read-thread.ts';
import { seconds } from '../seconds.ts';
import { COMMENT_PLACE, pageStart, SEEN_COMMENTS } from './comment-place.ts';
import { contentMarksIn } from './keepsakes.ts';
import { type RatedTarget, summariesOf } from './ratings.ts';

const LIST_PAGE = 30;

export interface Board {
  list(
    where: { readonly layer: string; readonly type: ContentType; readonly sort: 'new' | 'activity'; offset: number },
    reader: Member | undefined,
  ): Promise<{ items: LayerContent[]; more: boolean }>;
  /** Finds items by their ids; whatever isn't there is missing. */
  find(ids: readonly string[], reader: Member | undefined): Promise<ReadonlyMap<string, LayerContent>>;
  get(wanted: BoardActions['get']['in'], reader: Member | undefined): Promise<Discussion | undefined>;
}

const CONTENTS = `SELECT item.*, layers.title AS layerTitle, layers.url, username,
    (SELECT count(*) FROM layer_comments WHERE content = item.id AND author IS NOT NULL
      AND author NOT IN ${BLOCKED}) AS commentsCount,
    (SELECT json_group_array(kind) FROM layer_marks WHERE content = item.id AND account = ?1) AS marks,
    (SELECT json_group_array(json_object('id', id, 'mime', mime, 'name', name, 'size', size,
      'width', width, 'height', height) ORDER BY number) FROM layer_files WHERE content = item.id) AS files
  FROM layer_contents AS item JOIN layers ON layers.id = item.layer JOIN accounts ON accounts.id = item.author`;
const ORDER = { new: '', activity: 'item.active DESC, ' };
/** Authors who change their own post get all that it shows, or they would take some of it away unseen. */
const ATTACHED = `JOIN layer_attachments AS attached ON attached.item = item.id
  WHERE attached.content = ?2 AND (item.author NOT IN ${BLOCKED}
    OR ?1 = (SELECT author FROM layer_contents WHERE id = ?2)) ORDER BY attached.rowid`;
/** An index alone tells which comments come. Sorting thousands of them with their texts takes ten times as long. */
const COMMENTS = `SELECT said.*, username FROM (
    SELECT number AS place FROM layer_comments WHERE content = ?2 AND ${SEEN_COMMENTS}
      ORDER BY number LIMIT ${COMMENT_PAGE + 1} OFFSET ?3
  ) JOIN layer_comments AS said ON number = place LEFT JOIN accounts ON accounts.id = author ORDER BY number`;

export function createBoard({ search, membership: { badges } }: Pick<Ground, 'search' | 'membership'>): Board {
  async function rated(items: readonly LayerContent[]): Promise<LayerContent[]> {
    const all = items.flatMap(({ id, author }): RatedTarget[] => [
      { kind: 'content', target: id },
      { kind: 'user', target: author },
    ]);
    const of = await summariesOf(search, all);
    return items.map((item) => ({ ...item, stars: of('content', item.id), authorStars: of('user', item.author) }));
  }

  return {
    async list({ layer, type, sort, offset }, reader) {
      const page = `WHERE item.layer = ?2 AND item.type = ?3 AND item.author NOT IN ${BLOCKED}
        ORDER BY ${ORDER[sort]}item.rowid DESC LIMIT ${LIST_PAGE + 1} OFFSET ?4`;
      const rows = await search(`${CONTENTS} ${page}`, reader?.id ?? '', layer, type, offset);
      return {
        items: await rated(contentsIn(rows.slice(0, LIST_PAGE), reader, badges)),
        more: rows.length > LIST_PAGE,
      };
    },
    async find(ids, reader) {
      const among = `WHERE item.id IN (SELECT value FROM json_each(?2)) AND item.author NOT IN ${BLOCKED}`;
      const rows = await search(`${CONTENTS} ${among}`, reader?.id ?? '', JSON.stringify(ids));
      return new Map((await rated(contentsIn(rows, reader, badges))).map((item) => [item.id, item]));
    },
    async get({ id, comment, commentsOffset: wantedOffset = 0 }, reader) {
      const [place] = comment ? await search(COMMENT_PLACE, reader?.id ?? '', comment) : [];
      const isThere = place?.item === id && place.isSeen === 1;
      const commentsOffset = isThere ? pageStart(place.position) : wantedOffset;
      const [found, attachments, comments] = await Promise.all([
        search(`${CONTENTS} WHERE item.id = ?2`, reader?.id ?? '', id),
        search(`${CONTENTS} ${ATTACHED}`, reader?.id ?? '', id),
        search(COMMENTS, reader?.id ?? '', id, commentsOffset),
      ]);
      const [content] = await rated(contentsIn(found, reader, badges));
      return (
        content && {
          ...content,
          attachments: contentsIn(attachments, reader, badges),
          comments: comments.slice(0, COMMENT_PAGE).map((row) => commentIn(row, reader, badges)),
          commentsMore: comments.length > COMMENT_PAGE,
          commentsOffset,
        }
      );
    },
  };
}

const contentsIn = (rows: Rows, reader: Member | undefined, badges: Badges): LayerContent[] =>
  rows.map((row) => ({
    id: String(row.id),
    layer: String(row.layer),
    layerTitle: String(row.layerTitle) || new URL(String(row.url)).hostname,
    type: row.type as ContentType,
    title: String(row.title),
    body: String(row.body),
    ...(row.rating === null ? {} : { rating: Number(row.rating) }),
    ...(row.quote === null ? {} : { quote: String(row.quote) }),
    author: String(row.author),
    username: String(row.username),
    ...badges.of(String(row.author)),
    created: seconds(row.created),
    edited: seconds(row.edited),
    files: JSON.parse(String(row.files)).map(mediaFileIn),
    commentsCount: Number(row.commentsCount),
    actions: contentMarksIn(JSON.parse(String(row.marks))),
    canDelete: row.author === reader?.id,
  }));

const commentIn = (row: Rows[number], reader: Member | undefined, badges: Badges): LayerComment => ({
  id: String(row.id),
  parent: row.parent === null ? null : String(row.parent),
  ...(row.author === null
    ? {}
    : { author: String(row.author), username: String(row.username), ...badges.of(String(row.author)) }),
  created: seconds(row.created),
  edited: seconds(row.edited),
  moderatorRole: row.moderator === 1 && row.author !== null,
  body: String(row.body),
  deleted: row.author === null,
  mine: row.author !== null && row.author === reader?.id,
});
