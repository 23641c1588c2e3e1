// What a deleted thing said, from the row that was kept of it.

import { GLOBAL_ROOM } from '../../app/shared/chat/global-room.ts';
import type { ArchiveItem } from '../../app/shared/console/archive-actions.ts';
import { CRITERIA, type RatedKind } from '../../app/shared/layers/ratings.ts';
import { nameOfThing } from '../../app/shared/moderation/thing-names.ts';
import type { Ground } from '../endpoint.ts';
import { createSharedItems } from '../sharing/public-items.ts';
import type { CopiedPart } from './copied-rows.ts';

export interface KeptRow {
  readonly part: CopiedPart;
  readonly target: string;
  readonly author: string | null;
  /** Null once the author is gone. */
  readonly record: Readonly<Record<string, unknown>> | null;
}

const text = (value: unknown) => (value === null || value === undefined ? '' : String(value));

/** One criterion of a rating, in words. */
const starsOf = ({ kind, criterion, stars }: Readonly<Record<string, unknown>>): string =>
  `${CRITERIA[kind as RatedKind]?.[text(criterion)]?.label ?? text(criterion)}: ${stars} von 5 Sternen`;

export function previewOf(rows: readonly KeptRow[], most: number): ArchiveItem['preview'] {
  const [thing] = rows;
  if (!thing?.record) return { title: '', body: '', bodyTruncated: false };
  const { title, name, body, text: said } = thing.record;
  const stars = rows.flatMap(({ part, record }) => (part === 'rating' && record ? [starsOf(record)] : []));
  const words = stars.length > 0 ? stars.join('\n') : text(body ?? said);
  const heading = thing.part === 'profile-media' ? name : title;
  return { title: text(heading), body: words.slice(0, most), bodyTruncated: words.length > most };
}

/** Every room of the server's chats is that of a public page, or of all. */
export const publicContextOf = ({ part, record }: KeptRow): Pick<ArchiveItem, 'publicContext'> =>
  part === 'chat' && record
    ? { publicContext: { verified: true, kind: record.room === GLOBAL_ROOM ? 'global' : 'website' } }
    : {};

const titleIn = (item: { readonly title: string; readonly body: string } | undefined): string =>
  item ? item.title || item.body.slice(0, 80) : '';

export function createContextOf(ground: Ground): (thing: KeptRow) => ArchiveItem['context'] {
  const shared = createSharedItems(ground);
  const page = (layer: unknown) => {
    const found = shared('layer', text(layer), undefined);
    return found ? { label: found.title, url: found.body } : 'Second Layer';
  };
  return ({ part, record }) => {
    if (!record) return '';
    if (part === 'content') return page(record.layer);
    if (part === 'chat') return record.url ? { label: 'Webseiten-Chat', url: text(record.url) } : 'Alle-Chat';
    if (part === 'comment') {
      const above = shared('content', text(record.content), undefined);
      return nameOfThing({ kind: part, title: titleIn(above) }) || 'Kommentar in einem Second Layer';
    }
    if (part === 'rating') {
      const rated = shared(`rating-${record.kind as RatedKind}`, text(record.target), undefined);
      return nameOfThing({ kind: part, title: titleIn(rated) });
    }
    return part === 'profile-comment' ? 'Kommentar auf einem Profil' : 'Öffentliches Profil';
  };
}
