// The queries for what is public: one for each kind, all with the same columns. `published.ts` joins them.
import type { SQLInputValue } from 'node:sqlite';
import { MODERATION_PAGE } from '../../app/shared/moderation/moderation-actions.ts';
import type { PublicKind, PublicPart } from '../../app/shared/moderation/public-parts.ts';
import { isPublicPost } from '../people/rights.ts';

/** Of one thing. */
export const FILES_SHOWN = 20;
/** Of what stands in for a missing title. */
export const EXCERPT = 160;
/** In characters. */
const BODY = { listed: 600, whole: 20_000 };

const files = (
  where: string,
) => `(SELECT json_group_array(json_object('id', id, 'mime', mime, 'name', name, 'size', size,
  'width', width, 'height', height)) FROM (SELECT * FROM layer_files WHERE ${where} ORDER BY number LIMIT ${FILES_SHOWN + 1}))`;
const typeOfFile = `CASE WHEN mime GLOB 'video/*' THEN 'video' WHEN mime GLOB 'image/*' THEN 'image' ELSE mime END`;

interface Source {
  readonly from: string;
  /** Everybody can see it. */
  readonly where: string;
  readonly type: string;
  /** What `public-parts.ts` calls it, where that isn't its kind. */
  readonly part?: string;
  readonly created?: string;
  readonly author: string;
  /** Of who has no account. */
  readonly name?: string;
  readonly title?: string;
  readonly body?: string;
  readonly context?: string;
  readonly url?: string;
  readonly files?: string;
  readonly more?: string;
  /** Has something of this media type. */
  readonly media?: string;
  /** Is about one thing. */
  readonly rated?: string;
  /** The id of what it is about, by which it is found as well. */
  readonly above?: string;
  /** Where its title and body stand in small letters already. */
  readonly words?: string;
}

const SOURCES: Readonly<Record<PublicKind, Source>> = {
  content: {
    from: 'layer_contents AS item CROSS JOIN layers ON layers.id = layer',
    where: 'true',
    type: 'item.type',
    part: 'item.type',
    author: 'item.author',
    title: 'item.title',
    body: 'item.body',
    context: 'layers.title',
    url: 'layers.url',
    files: files('content = item.id'),
    words: 'item.id IN (SELECT content FROM layer_words WHERE comment IS NULL AND instr(words, ?5) > 0)',
    media: "(item.type = ?8 OR EXISTS (SELECT 1 FROM layer_files WHERE content = item.id AND mime GLOB ?8 || '/*'))",
  },
  comment: {
    from: 'layer_comments AS item CROSS JOIN layer_contents AS above ON above.id = content CROSS JOIN layers ON layers.id = layer',
    where: 'item.author IS NOT NULL',
    type: "'comment'",
    author: 'item.author',
    body: 'item.body',
    context: `coalesce(nullif(above.title, ''), substr(above.body, 1, ${EXCERPT}))`,
    url: 'layers.url',
    words: 'item.id IN (SELECT comment FROM layer_words WHERE comment IS NOT NULL AND instr(words, ?5) > 0)',
  },
  rating: {
    from: `rating_names AS item LEFT JOIN layers ON item.kind = 'website' AND layers.id = item.target`,
    where: `(item.kind <> 'profile-post' OR ${isPublicPost('item.target')}) AND EXISTS (SELECT 1 FROM layer_ratings AS given
      WHERE (given.kind, given.target, given.account) = (item.kind, item.target, item.account))`,
    rated: '(item.kind, item.target) = (?9, ?10)',
    above: 'item.target',
    type: 'item.kind',
    created: 'ifnull(item.created, 0)',
    author: 'item.account',
    url: 'layers.url',
    more: `item.target AS rated, (SELECT json_group_object(criterion, stars) FROM layer_ratings AS given
      WHERE (given.kind, given.target, given.account) = (item.kind, item.target, item.account)) AS stars`,
  },
  chat: {
    from: 'chat_messages AS item',
    where: 'true',
    type: "'chat'",
    created: 'item.at',
    author: "iif(item.person GLOB 'u:*', substr(item.person, 3), NULL)",
    name: 'item.name',
    body: 'item.text',
    context: "iif(item.url IS NULL, 'Alle-Chat', 'Webseiten-Chat')",
    url: 'item.url',
  },
  'profile-post': {
    from: 'people_posts AS item',
    where: "item.audience = 'public'",
    type: "'profile-post'",
    author: 'item.author',
    body: 'item.body',
    files: files('post = item.id'),
  },
  'profile-comment': {
    from: 'people_comments AS item',
    where: isPublicPost('item.post'),
    type: "'comment'",
    author: 'item.author',
    body: 'item.body',
    context: `(SELECT substr(above.body, 1, ${EXCERPT}) FROM people_posts AS above WHERE above.id = item.post)`,
  },
  'profile-media': {
    from: 'layer_files AS item',
    where: `item.shown = 1 AND (item.post IS NULL OR ${isPublicPost('item.post')})`,
    type: typeOfFile,
    author: 'item.owner',
    title: 'item.name',
    files: files('id = item.id'),
    media: "item.mime GLOB ?8 || '/*'",
  },
};

function columns(kind: PublicKind, source: Source, most: number): string {
  const { type, created = 'item.created', author, name = 'NULL', title = "''", body = "''", url = 'NULL' } = source;
  return `SELECT '${kind}' AS kind, item.id, ${type} AS type, ${created} AS created, ${author} AS author, ${name} AS name,
    ${title} AS title, substr(${body}, 1, ${most}) AS body, length(${body}) > ${most} AS cut, ${source.context ?? 'NULL'} AS context,
    ${url} AS url, ${source.files ?? 'NULL'} AS files, ${source.more ?? 'NULL AS stars'} FROM ${source.from}`;
}
const allowed = (kind: PublicKind, { part = `'${kind}'` }: Source, parts: string) =>
  // The plus keeps SQLite from looking for types first: the newest would have to be sorted out of all.
  `+${part} IN (SELECT value FROM json_each(${parts}))`;

/** What is looked for stands in its words, or is its id, its author's name or id, or where it was published. */
function found({ author, name, title, body, url, words, above }: Source): string {
  const texts = words === undefined ? [name, title, body, url] : [url];
  const all = texts.flatMap((text) => (text === undefined ? [] : [`${text} GLOB ?4`]));
  const whose = `${author} = ?5 OR ${author} IN (SELECT id FROM accounts WHERE username GLOB ?4)`;
  const ids = above === undefined ? 'item.id = ?5' : `?5 IN (item.id, ${above})`;
  return `(${ids} OR ${[whose, ...(words === undefined ? [] : [words]), ...all].join(' OR ')})`;
}

const entries = Object.entries(SOURCES) as [PublicKind, Source][];
const listed = (searching: boolean) =>
  Object.fromEntries(
    entries.map(([kind, source]) => {
      const { where, created = 'item.created', media = 'true', rated = '?9 = ?10' } = source;
      const sql = `${columns(kind, source, BODY.listed)} WHERE (${created}, item.id) < (?1, ?2)
        AND ${where} AND ${allowed(kind, source, '?3')} AND ${searching ? found(source) : '?4 = ?5'}
        AND (?8 = '' OR ${media}) AND (?9 = '' OR ${rated})
        ORDER BY ${created} DESC, item.id DESC LIMIT ?6 OFFSET ?7`;
      return [kind, sql];
    }),
  ) as Readonly<Record<PublicKind, string>>;
const LISTS = { all: listed(false), searched: listed(true) };
const SINGLE = Object.fromEntries(
  entries.map(([kind, source]) => [
    kind,
    `${columns(kind, source, BODY.whole)} WHERE item.id = ?1 AND ${source.where} AND ${allowed(kind, source, '?2')}`,
  ]),
) as Readonly<Record<PublicKind, string>>;

export interface Narrowed {
  /** What comes after the thing that was published then and has this id. */
  readonly before: readonly [created: number, id: string];
  readonly offset?: number;
  readonly pattern?: string;
  readonly id?: string;
  /** Only the stars of one thing. */
  readonly rated?: readonly [kind: string, target: string];
}

type Query = readonly [sql: string, ...values: SQLInputValue[]];

export function listOf(
  kind: PublicKind,
  {
    before,
    offset = 0,
    pattern = '',
    id = '',
    rated = ['', ''],
    parts,
    media,
  }: Narrowed & {
    readonly parts: readonly PublicPart[];
    readonly media: string;
  },
): Query {
  const sql = LISTS[pattern ? 'searched' : 'all'][kind];
  return [sql, ...before, JSON.stringify(parts), pattern, id, MODERATION_PAGE + 1, offset, media, ...rated];
}
export const oneOf = (kind: PublicKind, id: string, parts: readonly PublicPart[]): Query => [
  SINGLE[kind],
  id,
  JSON.stringify(parts),
];
