// Reports as operators read them: with who wrote the thing, who reported it, and how both stand now.
import type { ShareKind } from '../../app/shared/addresses/share-target.ts';
import { GLOBAL_ROOM } from '../../app/shared/chat/global-room.ts';
import {
  REPORTS_PAGE,
  type ReportedContentItem,
  type ReportFilter,
  type ReportPerson,
  type ReportState,
} from '../../app/shared/console/reports-actions.ts';
import type { PublicKind } from '../../app/shared/moderation/public-parts.ts';
import { REPORT_REASONS, type ReportCategory } from '../../app/shared/moderation/report-reasons.ts';
import type { Ground } from '../endpoint.ts';
import { fingerprintOf } from '../fingerprint.ts';
import { displayNameOf } from '../people/profile-settings.ts';
import { seconds } from '../seconds.ts';
import { createSharedItems } from '../sharing/public-items.ts';
import { growReports } from './report-tables.ts';
import { createReportedThings } from './reported-things.ts';
import { type Scope, within } from './scope.ts';

/** There is one store of them. */
export const SOURCE = 'tivora';
const BODY = 1200;
export const WAITING: readonly ReportState[] = ['open', 'working'];

const MINE = within('part', 'author', '?1', '?2');
const LIST = `SELECT * FROM reports WHERE ${MINE} AND number < ?3 AND (?4 = '' OR status IN (SELECT value FROM json_each(?4)))
  AND (?5 = 'all' OR category = ?5) ORDER BY number DESC LIMIT ${REPORTS_PAGE + 1}`;
const COUNT = `SELECT count(*) AS entries, count(DISTINCT kind || target) AS count FROM reports
  WHERE status IN ('open', 'working') AND ${MINE}`;

export interface ReportRow {
  readonly id: string;
  readonly status: ReportState;
  readonly kind: ShareKind;
  readonly part: string;
  readonly target: string;
  readonly author: string | null;
  readonly reporter: string | null;
  readonly category: ReportCategory;
  readonly created: number;
  readonly changed: number;
  readonly room: string | null;
  readonly name: string | null;
  readonly note: string;
  readonly details: string;
  readonly title: string;
  readonly body: string;
  readonly files: string;
  readonly number: number;
}

/** Of all that the card shows of the report itself: whatever happens to the thing doesn't outdate it. */
export const versionOf = ({ status, category, note, details, title, body, created }: ReportRow): string =>
  fingerprintOf(status, category, note, details, title, body, created);

export interface ReportCards {
  list(
    wanted: { readonly status: ReportFilter; readonly category: string; readonly cursor: string },
    scope: Scope,
  ): Promise<{ readonly items: ReportedContentItem[]; readonly nextCursor: string | null }>;
  /** Things that wait for somebody, each once, and all reports of them. */
  count(scope: Scope): Promise<{ readonly count: number; readonly entries: number }>;
}

/** Why it can't be taken away from a report, for what has other ways. */
export const refusalOf = (kind: string): string | undefined => {
  if (kind === 'chat') return 'Chatnachrichten werden über „Chatnachricht prüfen & moderieren“ gelöscht.';
  if (kind === 'user') return 'Konten werden in der Nutzerverwaltung gesperrt.';
  if (kind === 'layer') return 'Ein Second Layer lässt sich nicht als Ganzes löschen.';
  if (kind.startsWith('rating-'))
    return 'Einzelne Bewertungen lassen sich unter „Inhalte“ löschen. Die ID in der Vorschau findet sie dort.';
  return undefined;
};

/** What has no title of its own is called by what it is; comments and stars have that of the thing above them. */
function headingOf(kind: ShareKind, title: string): string {
  if (!title) return KINDS[kind];
  if (kind === 'comment') return `Kommentar zu „${title}“`;
  return kind.startsWith('rating-') ? `Bewertungen von „${title}“` : title;
}
const placeOf = (room: string, url: string | null): string =>
  room === GLOBAL_ROOM ? 'Alle-Chat' : ['Webseiten-Chat', URL.parse(url ?? '')?.hostname].filter(Boolean).join(' · ');

export function createReportCards(ground: Ground): ReportCards {
  const { database, search, accounts, people, membership, operators, restrictions } = ground;
  growReports(database);
  const shared = createSharedItems(ground);
  const things = createReportedThings(ground);

  function personOf(id: string | null): ReportPerson {
    if (id === null) return { unavailable: true };
    const account = accounts.find(id);
    if (!account) return { id, unavailable: true };
    return {
      id,
      username: account.username,
      displayName: displayNameOf(account, people.profiles.of(account), membership.marks.of(id)),
      role: operators.rightsOf(account).role,
      blocked: restrictions.of(`u:${id}`) !== undefined,
      joined: seconds(account.created),
    };
  }
  function cardOf(row: ReportRow): ReportedContentItem {
    const { id, kind, target, author, name, body, category, note } = row;
    const now = shared(kind, target, undefined);
    const thing = things.thing(kind, target);
    const rated = RATED[kind];
    const looked = thing ?? (rated && { kind: rated, id: target });
    const version = versionOf(row);
    const named = { source: SOURCE, id, version };
    const gone = `Der Inhalt ist nicht mehr öffentlich.${WAITING.includes(row.status) ? ' Schließe die Meldung.' : ''}`;
    const reason = refusalOf(kind) ?? (now ? undefined : gone);
    const isPage = kind === 'layer' || kind === 'rating-website';
    const hasWords = row.title !== '' || body !== '' || row.files !== '[]';
    const place = row.room === null ? '' : placeOf(row.room, things.placeOf(kind, target).url);
    return {
      ...named,
      status: row.status,
      category,
      categoryLabel: REPORT_REASONS[category] ?? category,
      created: seconds(row.created),
      updated: seconds(row.changed),
      ...(row.details && { details: row.details }),
      kind,
      target,
      author: author === null && name !== null ? { ...things.guestOf(target), displayName: name } : personOf(author),
      reporter: personOf(row.reporter),
      preview: {
        title: row.title && headingOf(kind, row.title),
        body: body.slice(0, BODY),
        bodyTruncated: body.length > BODY,
        snapshot: !now && hasWords,
        unavailable: !now,
        context: { kind: KINDS[kind], id: target },
        capturedAt: seconds(row.created),
        files: (JSON.parse(row.files) as { name: string; mime: string; size: number }[]).map(
          ({ name, mime, size }) => ({ name, mime, size }),
        ),
      },
      publicTarget: {
        kind: kind === 'rating-user' ? 'user' : kind,
        id: target,
        title: place || headingOf(kind, now?.title || row.title),
        ...(isPage && now && { url: now.body }),
        ...(row.room !== null && { room: row.room }),
        ...(looked && now && { moderationKind: looked.kind, moderationId: looked.id }),
        unavailable: !now,
      },
      ...(note && { staffNote: note }),
      canDelete: reason === undefined,
      ...(reason === undefined
        ? { deleteAction: { action: 'admin-content-report-delete' } }
        : { deletionReason: reason }),
      ...(kind === 'chat' && { moderationReview: { action: 'admin-content-report-chat-detail', ...named } }),
    };
  }

  return {
    async list({ status, category, cursor }, { parts, self }) {
      const states = status === 'all' ? '' : JSON.stringify(status === 'active' ? WAITING : [status]);
      const before = cursor ? Number(cursor) : Number.MAX_SAFE_INTEGER;
      const rows = (await search(
        LIST,
        JSON.stringify(parts),
        self,
        before,
        states,
        category,
      )) as unknown as ReportRow[];
      const shown = rows.slice(0, REPORTS_PAGE);
      const next = rows.length > shown.length ? shown.at(-1) : undefined;
      return { items: shown.map(cardOf), nextCursor: next ? String(next.number) : null };
    },
    async count({ parts, self }) {
      const [row] = await search(COUNT, JSON.stringify(parts), self);
      return { count: Number(row?.count), entries: Number(row?.entries) };
    },
  };
}

/** Who looks into reported stars wants to see what they are for. */
const RATED: Readonly<Partial<Record<ShareKind, PublicKind>>> = {
  'rating-content': 'content',
  'rating-profile-post': 'profile-post',
};
const KINDS: Readonly<Record<ShareKind, string>> = {
  user: 'Profil',
  layer: 'Second Layer',
  content: 'Beitrag im Second Layer',
  comment: 'Kommentar im Second Layer',
  'profile-post': 'Profilbeitrag',
  'profile-comment': 'Profilkommentar',
  media: 'Medium',
  'rating-website': 'Bewertungen einer Webseite',
  'rating-content': 'Bewertungen eines Beitrags',
  'rating-profile-post': 'Bewertungen eines Profilbeitrags',
  'rating-user': 'Bewertungen einer Person',
  chat: 'Chatnachricht',
};
