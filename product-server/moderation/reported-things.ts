// What a report is about: where it belongs, whether it is still there, and as what it can be taken away.
import type { PublicKind, PublicPart } from '../../app/shared/moderation/public-parts.ts';
import type { Ground } from '../endpoint.ts';

export interface PublicThing {
  readonly kind: PublicKind;
  readonly id: string;
}

export interface ReportedThings {
  partOf(kind: string, target: string): PublicPart;
  /**
   * Where a chat message was said, also a deleted one: its room, the page that this is about, and what the author was
   * called.
   */
  placeOf(kind: string, target: string): Readonly<Record<'room' | 'url' | 'name', string | null>>;
  /** The guest who said a message, also once it is deleted. They may be called otherwise by now. */
  guestOf(message: string): { readonly id: string } | undefined;
  /**
   * Gives what can be taken away. People, pages and the ratings of a thing can't. A thing that is gone still has its id
   * here.
   */
  thing(kind: string, target: string): PublicThing | undefined;
  /** Tells whether the thing is there, also when only some may see it today. */
  exists(thing: PublicThing): boolean;
}

const EXIST: Readonly<Record<PublicKind, string>> = {
  content: 'SELECT 1 FROM layer_contents WHERE id = ?',
  comment: 'SELECT 1 FROM layer_comments WHERE id = ? AND author IS NOT NULL',
  rating: 'SELECT 1 FROM rating_names WHERE id = ?',
  chat: 'SELECT 1 FROM chat_messages WHERE id = ?',
  'profile-post': 'SELECT 1 FROM people_posts WHERE id = ?',
  'profile-comment': 'SELECT 1 FROM people_comments WHERE id = ?',
  'profile-media': 'SELECT 1 FROM layer_files WHERE id = ?',
};

export function createReportedThings({ database }: Pick<Ground, 'database'>): ReportedThings {
  const typeOf = database.prepare(`SELECT type FROM layer_contents WHERE id = ?1
    UNION ALL SELECT record ->> 'type' FROM protected_copies WHERE target = ?1 AND kind = 'content'`);
  const findPublication = database.prepare('SELECT content FROM layer_files WHERE id = ?');
  const findChatMessage = database.prepare(`SELECT room, url, name FROM chat_messages WHERE id = ?1
    UNION ALL SELECT record ->> 'room', record ->> 'url', record ->> 'name' FROM protected_copies
      WHERE target = ?1 AND kind = 'chat'`);
  const findGuest = database.prepare(`SELECT person AS id FROM chat_messages WHERE id = ?1 AND person GLOB 'g:*'
    UNION ALL SELECT record ->> 'person' FROM protected_copies WHERE target = ?1 AND record ->> 'person' GLOB 'g:*'`);
  const exist = Object.entries(EXIST).map(([kind, sql]) => [kind, database.prepare(sql)] as const);
  const existenceChecks = new Map(exist);

  const things: ReportedThings = {
    partOf(kind, target) {
      if (kind.startsWith('rating-')) return 'rating';
      const { kind: real, id } = things.thing(kind, target) ?? { kind, id: target };
      return (real === 'content' ? (typeOf.get(id)?.type ?? 'image') : real) as PublicPart;
    },
    placeOf(kind, target) {
      const { room = null, url = null, name = null } = (kind === 'chat' && findChatMessage.get(target)) || {};
      return { room, url, name } as ReturnType<ReportedThings['placeOf']>;
    },
    guestOf: (message) => findGuest.get(message) as { readonly id: string } | undefined,
    thing(kind, target) {
      if (kind !== 'media') return existenceChecks.has(kind) ? { kind: kind as PublicKind, id: target } : undefined;
      // A file in a Second Layer goes with the item that it was published with.
      const content = findPublication.get(target)?.content;
      return content ? { kind: 'content', id: String(content) } : { kind: 'profile-media', id: target };
    },
    exists: ({ kind, id }) => existenceChecks.get(kind)?.get(id) !== undefined,
  };
  return things;
}
