// The queries for what is public: one for each kind, all with the same columns. `published.ts` joins them.
import type { SQLInputValue } from 'node:sqlite';
import { MODERATION_PAGE } from '../../app/shared/moderation/moderation-actions.ts';
import type { PublicKind, PublicPart } from '../../app/shared/moderation/public-parts.ts';
import { partsOf } from '../layers/word-index.ts';
import { isPublicPost } from '../people/rights.ts';

/** How many files are shown of one thing. */
export const FILES_SHOWN = 20;
/** In characters: how much of a text stands in for a missing title. */
export const EXCERPT = 160;
/** In characters: how much of a text is shown. */
const BODY = { listed: 600, whole: 20_000 };

const files = (
  where: string,
) => `(SELECT json_group_array(json_object('id', id, 'mime', mime, 'name', name, 'size', size,
  'width', width, 'height', height)) FROM (SELECT * FROM layer_files WHERE ${where} ORDER BY number LIMIT ${FILES_SHOWN + 1}))`;
const typeOfFile = `CASE WHEN mime GLOB 'video/*' THEN 'video' WHEN mime GLOB 'image/*' THEN 'image' ELSE mime END`;

const withFiles = (media: string) => `SELECT content FROM layer_files WHERE mime GLOB ${media} || '/*'`;

interface Source {
  readonly from: string;
  /** The condition for everybody to see the thing. */
  readonly where: string;
  readonly type: string;
  /** The name of the part in `public-parts.ts`, where that isn't the kind. */
  readonly part?: string;
  readonly created?: string;
  readonly author: string;
  /** The name of an author who has no account. */
  readonly name?: string;
  readonly title?: string;
  readonly body?: string;
  readonly context?: string;
  readonly url?: string;
  readonly files?: string;
  readonly more?: string;
  /** The condition for the thing to have something of this media type. */
  readonly media?: string;
  /** The same where hardly anything has: it leads to these things, instead of being asked of all. */
  readonly fewMedia?: string;
  /** The condition for the stars to be for one thing. */
  readonly rated?: string;
  /** The id of the thing that the stars are for, by which they are found as well. */
  readonly above?: string;
  /** The rows of `layer_words` that have its title and body, in small letters. */
  readonly words?: { readonly id: 'content' | 'comment'; readonly where: string };
  /** The condition for the thing to stand in one of these layers; `isFew` where they lead to the thing. */
  readonly within?: (layers: string, isFew: boolean) => string;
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
    // The plus keeps SQLite from going through all that is no comment.
    words: { id: 'content', where: '+comment IS NULL' },
    within: (layers, isFew) => `${isFew ? '' : '+'}item.layer IN ${layers}`,
    media: `(item.type = ?6 OR item.id IN (${withFiles('?6')}))`,
    fewMedia: `item.id IN (SELECT id FROM layer_contents WHERE type = ?6 UNION ALL ${withFiles('?6')})`,
  },
  comment: {
    from: 'layer_comments AS item CROSS JOIN layer_contents AS above ON above.id = content CROSS JOIN layers ON layers.id = layer',
    where: 'item.author IS NOT NULL',
    type: "'comment'",
    author: 'item.author',
    body: 'item.body',
    context: `coalesce(nullif(above.title, ''), substr(above.body, 1, ${EXCERPT}))`,
    url: 'layers.url',
    words: { id: 'comment', where: 'comment IS NOT NULL' },
    within: (layers, isFew) =>
      isFew ? `item.content IN (SELECT id FROM layer_contents WHERE layer IN ${layers})` : `above.layer IN ${layers}`,
  },
  rating: {
    from: `rating_names AS item LEFT JOIN layers ON item.kind = 'website' AND layers.id = item.target`,
    where: `(item.kind <> 'profile-post' OR ${isPublicPost('item.target')}) AND EXISTS (SELECT 1 FROM layer_ratings AS given
      WHERE (given.kind, given.target, given.account) = (item.kind, item.target, item.account))`,
    rated: '(item.kind, item.target) = (?7, ?8)',
    above: 'item.target',
    type: 'item.kind',
    created: 'ifnull(item.created, 0)',
    author: 'item.account',
    url: 'layers.url',
    within: (layers) => `item.kind = 'website' AND item.target IN ${layers}`,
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
    more: `NULL AS stars, (SELECT username FROM people_posts AS above JOIN accounts ON accounts.id = above.author
      WHERE above.id = item.post) AS whose`,
  },
  'profile-media': {
    from: 'layer_files AS item',
    where: `item.shown = 1 AND (item.post IS NULL OR ${isPublicPost('item.post')})`,
    type: typeOfFile,
    author: 'item.owner',
    title: 'item.name',
    files: files('id = item.id'),
    media: "item.mime GLOB ?6 || '/*'",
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

export interface SoughtWord {
  /** In small letters. */
  readonly word: string;
  /**
   * How it is found in what is written: the index leads to few things, and a frequent word is soon met on the way from the
   * newest one down. Of all others, nobody knows how many there are.
   */
  readonly way: 'index' | 'newest' | 'all';
}
/** Behind the other values, each word that is looked for has three: its parts, the word as it is, and as a pattern. */
const FIRST_WORD = 9;
const WORD_VALUES = 3;

function hasWord(
  { id, where }: NonNullable<Source['words']>,
  way: SoughtWord['way'],
  word: string,
  parts: string,
): string {
  const isHere = `${where} AND instr(layer_words.words, ${word}) > 0`;
  if (way === 'newest') return `EXISTS (SELECT 1 FROM layer_words WHERE ${id} = item.id AND ${isHere})`;
  if (way === 'all') return `item.id IN (SELECT ${id} FROM layer_words WHERE ${isHere})`;
  return `item.id IN (SELECT ${id} FROM layer_index CROSS JOIN layer_words ON number = layer_index.rowid
    WHERE layer_index MATCH ${parts} AND ${isHere})`;
}

/** Few addresses are written otherwise than people read them. */
const isAt = (address: string, word: string, pattern: string) => `(${address} GLOB ${pattern}
  OR (${address} GLOB '*xn--*' OR ${address} GLOB '*[%]*') AND instr(readable(${address}), ${word}) > 0)`;

/**
 * The condition for a word to stand among the thing's own, or to be its id, its author's name or id, or where it was
 * published.
 */
function holds(
  { author, name, title, body, url, words, within, above }: Source,
  way: SoughtWord['way'],
  at: number,
): string {
  const first = FIRST_WORD + WORD_VALUES * at;
  const [parts, word, pattern] = [`?${first}`, `?${first + 1}`, `?${first + 2}`];
  const texts = words === undefined ? [name, title, body] : [];
  const conditions = texts.flatMap((text) => (text === undefined ? [] : [`${text} GLOB ${pattern}`]));
  if (within) conditions.push(within(`(SELECT id FROM layers WHERE ${isAt('url', word, pattern)})`, way === 'index'));
  else if (url !== undefined) conditions.push(isAt(url, word, pattern));
  const whose = `${author} = ${word} OR ${author} IN (SELECT id FROM accounts WHERE username GLOB ${pattern})`;
  const ids = above === undefined ? `item.id = ${word}` : `${word} IN (item.id, ${above})`;
  return `(${[ids, whose, ...conditions, ...(words ? [hasWord(words, way, word, parts)] : [])].join(' OR ')})`;
}

/** Gives each letter in its small and its large form: SQLite itself knows only those of English. */
const patternOf = (word: string): string =>
  `*${Array.from(word, (letter) => {
    const [small, large] = [letter.toLowerCase(), letter.toUpperCase()];
    if ('*?['.includes(letter)) return `[${letter}]`;
    if (letter === 'i') return '[iIİ]';
    return small === large || [small, large].some(({ length }) => length > letter.length)
      ? letter
      : `[${small}${large}]`;
  }).join('')}*`;

const entries = Object.entries(SOURCES) as [PublicKind, Source][];
function list(kind: PublicKind, words: readonly SoughtWord[], hasFewMedia: boolean): string {
  const source = SOURCES[kind];
  const { where, created = 'item.created', media = 'true', fewMedia = media, rated = '?7 = ?8' } = source;
  return `${columns(kind, source, BODY.listed)} WHERE (${created}, item.id) < (?1, ?2)
    AND ${[where, allowed(kind, source, '?3'), ...words.map(({ way }, at) => holds(source, way, at))].join(' AND ')}
    AND ${hasFewMedia ? fewMedia : `(?6 = '' OR ${media})`} AND (?7 = '' OR ${rated})
    ORDER BY ${created} DESC, item.id DESC LIMIT ?4 OFFSET ?5`;
}
const SINGLE = Object.fromEntries(
  entries.map(([kind, source]) => [
    kind,
    `${columns(kind, source, BODY.whole)} WHERE item.id = ?1 AND ${source.where} AND ${allowed(kind, source, '?2')}`,
  ]),
) as Readonly<Record<PublicKind, string>>;

export interface Narrowed {
  /** The list goes on behind the thing that was published then and has this id. */
  readonly before: readonly [created: number, id: string];
  readonly offset?: number;
  /** Each of them has to be found. */
  readonly words?: readonly SoughtWord[];
  /** If given, only stars for this thing are listed. */
  readonly rated?: readonly [kind: string, target: string];
}

type Query = readonly [sql: string, ...values: SQLInputValue[]];

export function listOf(
  kind: PublicKind,
  {
    before,
    offset = 0,
    words = [],
    rated = ['', ''],
    parts,
    media,
    hasFewMedia = false,
  }: Narrowed & {
    readonly parts: readonly PublicPart[];
    readonly media: string;
    readonly hasFewMedia?: boolean;
  },
): Query {
  const values = [...before, JSON.stringify(parts), MODERATION_PAGE + 1, offset, media, ...rated];
  return [
    list(kind, words, hasFewMedia),
    ...values,
    ...words.flatMap(({ word }) => [partsOf([word]), word, patternOf(word)]),
  ];
}
/** Counts what has something of this media type, up to a limit. */
export const countMedia = (media: string, most: number): Query => [
  `SELECT count(*) AS count FROM (SELECT 1 FROM layer_contents WHERE type = ?1 UNION ALL ${withFiles('?1')} LIMIT ?2)`,
  media,
  most,
];
/** Counts what stands in layers with this word in their address. */
export const countAt = (word: string): Query => [
  `SELECT ifnull(sum(contents), 0) AS count FROM layers WHERE ${isAt('url', '?1', '?2')}`,
  word,
  patternOf(word),
];
export const oneOf = (kind: PublicKind, id: string, parts: readonly PublicPart[]): Query => [
  SINGLE[kind],
  id,
  JSON.stringify(parts),
];
