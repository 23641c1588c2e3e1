// All that everybody can see, the newest first: for the Control Room, and for the app's own windows.
import { CRITERIA, type RatedKind } from '../../app/shared/layers/ratings.ts';
import {
  MODERATION_PAGE,
  type ModerationActions,
  PUBLIC_VIEWS,
  type PublicItem,
  type PublicPage,
  type PublicView,
} from '../../app/shared/moderation/moderation-actions.ts';
import type { PublicKind, PublicPart } from '../../app/shared/moderation/public-parts.ts';
import { nameOfThing } from '../../app/shared/moderation/thing-names.ts';
import { searchWords } from '../../app/shared/search-words.ts';
import { forbidden } from '../actions.ts';
import type { Ground } from '../endpoint.ts';
import { COUNT, MANY } from '../layers/searching.ts';
import { partsOf } from '../layers/word-index.ts';
import { mediaFileIn } from '../media-file.ts';
import { displayNameOf } from '../public-profile.ts';
import type { Rows } from '../read-thread.ts';
import { seconds } from '../seconds.ts';
import { createSharedItems } from '../sharing/public-items.ts';
import {
  countAt,
  countMedia,
  EXCERPT,
  FILES_SHOWN,
  listOf,
  type Narrowed,
  oneOf,
  type SoughtWord,
} from './published-rows.ts';
import type { Scope } from './scope.ts';

type ListRequest = ModerationActions['moderation-list']['in'];
type Listed = ModerationActions['moderation-list']['out'];

const KINDS: Readonly<Record<PublicView, readonly PublicKind[]>> = {
  all: ['content', 'comment', 'rating', 'chat', 'profile-post', 'profile-comment', 'profile-media'],
  image: ['content', 'profile-media'],
  video: ['content', 'profile-media'],
  content: ['content'],
  comment: ['comment'],
  rating: ['rating'],
  chat: ['chat'],
  'profile-post': ['profile-post'],
  'profile-comment': ['profile-comment'],
  'profile-media': ['profile-media'],
};
/** Anyone who may see one of these parts may ask for the view. */
const PARTS: Readonly<Partial<Record<PublicView, readonly PublicPart[]>>> = {
  all: ['post'],
  content: ['post', 'review', 'image', 'video'],
};
const allowed = ({ parts }: Scope, view: PublicView) =>
  (PARTS[view] ?? [view as PublicPart]).some((part) => parts.includes(part));

const meanOf = ({ ratings }: PublicItem): number | undefined =>
  ratings && ratings.reduce((sum, { stars }) => sum + stars, 0) / ratings.length;

/** Behind this place comes everything that there is. */
const NEWEST = [Number.MAX_SAFE_INTEGER, ''] as const;

export function createPublished(ground: Ground): (asked: ListRequest, scope: Scope) => Promise<Listed> {
  const { search, scan, accounts, people, layers, membership } = ground;
  const shared = createSharedItems(ground);

  function authorOf(row: Rows[number]): Pick<PublicItem, 'publicAuthor' | 'username'> {
    const account = row.author === null ? undefined : accounts.find(String(row.author));
    if (!account) return { username: String(row.name ?? '') };
    const { id, username } = account;
    const displayName = displayNameOf(account, people.profiles.of(account), membership.badges.of(id));
    return { username, publicAuthor: { id, displayName, username } };
  }
  /** Tells what the stars are for, and how many they are. */
  function starsOf(row: Rows[number]): Pick<PublicItem, 'title' | 'ratings'> {
    const kind = row.type as RatedKind;
    const { title = '', body = '' } = shared(`rating-${kind}`, String(row.rated), undefined) ?? {};
    const stars = Object.entries(JSON.parse(String(row.stars)) as Readonly<Record<string, number>>);
    return {
      title: title || body.slice(0, EXCERPT),
      ratings: stars.map(([criterion, stars]) => ({ label: CRITERIA[kind][criterion]?.label ?? criterion, stars })),
    };
  }
  function itemOf(row: Rows[number]): PublicItem {
    const files = (JSON.parse(String(row.files ?? '[]')) as object[]).map(mediaFileIn);
    const text = (name: 'context' | 'url') => (row[name] ? { [name]: String(row[name]) } : {});
    return {
      id: String(row.id),
      kind: row.kind as PublicKind,
      type: String(row.type),
      title: String(row.title),
      body: String(row.body),
      bodyTruncated: row.cut === 1,
      ...authorOf(row),
      ...(Number(row.created) > 0 ? { created: seconds(row.created) } : {}),
      ...text('context'),
      ...text('url'),
      ...(row.kind === 'rating' ? starsOf(row) : {}),
      ...(files.length > 0 ? { files: files.slice(0, FILES_SHOWN), moreFiles: files.length > FILES_SHOWN } : {}),
    };
  }

  /**
   * Gives the thing as operators read it in the Control Room: many are called the same, so each says what it is about.
   */
  function consoleItemOf(row: Rows[number]): PublicItem {
    const item = itemOf(row);
    const { kind, title, context = '', url } = item;
    const isAbout = kind === 'comment' || kind === 'profile-comment';
    const about = { title: isAbout ? context : title, stars: meanOf(item), url, isForAll: kind === 'chat' && !url };
    const whose = row.whose ? String(row.whose) : undefined;
    return { ...item, title: nameOfThing({ kind, ...about, whose }) };
  }

  /** How often a word stands somewhere decides where the search begins. */
  async function soughtWord(word: string): Promise<SoughtWord> {
    const parts = partsOf([word]);
    if (parts === '' || !layers.words.isWhole()) return { word, way: 'all' };
    const counts = await Promise.all([scan(COUNT, parts), scan(...countAt(word))]);
    return { word, way: counts.every(([row]) => Number(row?.count) < MANY) ? 'index' : 'newest' };
  }
  async function rowsOf(view: PublicView, wanted: Narrowed, scope: Scope): Promise<Rows> {
    // A search for words goes through everything, and takes its time apart from the rest.
    const read = wanted.words?.length ? scan : search;
    const media = view === 'image' || view === 'video' ? view : '';
    const hasFewMedia = media !== '' && Number((await read(...countMedia(media, MANY)))[0]?.count) < MANY;
    const narrowed = { ...wanted, parts: scope.parts, media, hasFewMedia };
    const lists = await Promise.all(KINDS[view].map((kind) => read(...listOf(kind, narrowed))));
    return lists
      .flat()
      .sort(
        (one, other) => Number(other.created) - Number(one.created) || (String(other.id) > String(one.id) ? 1 : -1),
      );
  }
  const inApp = (item: PublicItem) => {
    const { id, title, body, type, username, created } = item;
    const mean = meanOf(item);
    return {
      id,
      title: mean === undefined ? title || body.slice(0, EXCERPT) : `${mean.toFixed(1)} ★`,
      type,
      username,
      ...(created === undefined ? {} : { created }),
    };
  };

  return async (request, scope) => {
    const { kind: view } = request;
    if (!allowed(scope, view)) throw forbidden();
    if ('offset' in request) {
      const { offset, targetKind = '', target = '' } = request;
      const rows = await rowsOf(view, { before: NEWEST, offset, rated: [targetKind, target] }, scope);
      const items = rows.slice(0, MODERATION_PAGE).map((row) => inApp(itemOf(row)));
      return { items, more: rows.length > MODERATION_PAGE };
    }
    const commonFields = {
      allowedKinds: PUBLIC_VIEWS.filter((each) => allowed(scope, each)),
      chatModeration: { ready: true, reason: '' },
    } satisfies Partial<PublicPage>;
    if ('id' in request) {
      const found = await Promise.all(KINDS[view].map((kind) => search(...oneOf(kind, request.id, scope.parts))));
      return { ...commonFields, items: found.flat().map(consoleItemOf), more: false, nextCursor: null };
    }
    const [created, id = ''] = request.cursor.split('-');
    const before = id ? ([Number(created), id] as const) : NEWEST;
    const words = await Promise.all(searchWords(request.search).map(soughtWord));
    // In this order, there are few different queries: threads keep each that they have ever answered.
    words.sort((one, other) => one.way.localeCompare(other.way));
    const rows = await rowsOf(view, { before, words }, scope);
    const shown = rows.slice(0, MODERATION_PAGE);
    const last = rows.length > shown.length ? shown.at(-1) : undefined;
    const nextCursor = last ? `${last.created}-${last.id}` : null;
    return { ...commonFields, items: shown.map(consoleItemOf), more: last !== undefined, nextCursor };
  };
}
