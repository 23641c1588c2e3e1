// Reports as operators read them: with who wrote the thing, who reported it, and how both stand now.
import type { ShareKind } from '../../app/shared/addresses/share-target.ts';
import { GLOBAL_ROOM } from '../../app/shared/chat/global-room.ts';
import {
  REPORT_STATES,
  REPORTS_PAGE,
  type ReportedContentItem,
  type ReportFilter,
  type ReportPerson,
  type ReportState,
} from '../../app/shared/console/reports-actions.ts';
import type { PublicKind } from '../../app/shared/moderation/public-parts.ts';
import { REPORT_REASONS, type ReportCategory } from '../../app/shared/moderation/report-reasons.ts';
import { nameOfThing } from '../../app/shared/moderation/thing-names.ts';
import { SERVER_ACTIONS } from '../../app/shared/server-actions.ts';
import type { Operator } from '../console/operators.ts';
import type { Ground } from '../endpoint.ts';
import { fingerprintOf } from '../fingerprint.ts';
import { displayNameOf } from '../public-profile.ts';
import { seconds } from '../seconds.ts';
import { createSharedItems } from '../sharing/public-items.ts';
import { createReportedThings } from './reported-things.ts';
import { type Scope, scopeOf, within } from './scope.ts';

/** The name of the only store of reports. */
export const SOURCE = 'tivora';
const BODY = 1200;
const WAITING_STATES: readonly ReportState[] = ['open', 'working'];
/** For queries: the report still waits for somebody. */
export const WAITING = "status IN ('open', 'working')";
const THREAT: ReportCategory = 'violence';
const DECISIONS_SHOWN = 5;

/**
 * For queries: the reports of the same thing that wait, as `seen` of `OtherReports` tells them. Later ones aren't among
 * them.
 */
export const othersSeen = (kind: string, target: string, id: string, upTo: string): string =>
  `(SELECT concat_ws('-', ifnull(max(number), 0), count(*), ifnull(max(changed), 0)) FROM reports AS other
    WHERE other.target = ${target} AND other.kind = ${kind} AND other.id <> ${id} AND ${WAITING} AND number <= ${upTo})`;

const MINE = within('part', 'author', '?1', '?2');
/** The order of reports: by what waits about their things. Decided reports come after all that, the newest first. */
const WEIGHT = ['threat', 'waiting', 'newest', 'number'] as const;
const ORDER = WEIGHT.map((name) => `${name} DESC`).join(', ');
const WANTED = `${MINE} AND status IN (SELECT value FROM json_each(?3)) AND (?4 = 'all' OR category = ?4)`;
/** Only reports that wait have to be weighed, and they are few. */
const WAITING_PAGE = `SELECT number AS wanted, threat, waiting, newest FROM (
    SELECT number, status, category, part, author, max(category = '${THREAT}') OVER thing AS threat,
      count(*) OVER thing AS waiting, max(number) OVER thing AS newest
    FROM reports INDEXED BY reports_waiting WHERE ${WAITING} WINDOW thing AS (PARTITION BY target, kind))
  WHERE ${WANTED} AND (${WEIGHT.join(', ')}) < (?5, ?6, ?7, ?8) ORDER BY ${ORDER} LIMIT ${REPORTS_PAGE + 1}`;
/** Decided ones are looked for only once the others don't fill the page. */
const DECIDED_PAGE = `SELECT number, 0, 0, number FROM reports
  WHERE number < iif((SELECT count(*) FROM first) > ${REPORTS_PAGE}, 0, ?9) AND NOT ${WAITING} AND ${WANTED}
  ORDER BY number DESC LIMIT ${REPORTS_PAGE + 1}`;
const LIST = `WITH first AS MATERIALIZED (${WAITING_PAGE}), later AS MATERIALIZED (${DECIDED_PAGE}),
  page AS MATERIALIZED (
    SELECT reports.*, threat, waiting, newest FROM (SELECT * FROM first UNION ALL SELECT * FROM later)
    JOIN reports ON number = wanted ORDER BY ${ORDER} LIMIT ${REPORTS_PAGE + 1})
  SELECT page.*, ${othersSeen('page.kind', 'page.target', 'page.id', '9e15')} AS seen,
    (SELECT count(*) FROM reports AS each WHERE each.target = page.target AND each.kind = page.kind) AS people,
    (SELECT json_group_array(json_object('status', status, 'note', note, 'at', changed / 1000, 'count', count)) FROM (
      SELECT status, note, changed, count(*) AS count FROM reports AS other
      WHERE other.target = page.target AND other.kind = page.kind AND other.id <> page.id
        AND (status <> 'open' OR note <> '')
      GROUP BY changed, status, note ORDER BY changed DESC LIMIT ${DECISIONS_SHOWN})) AS decided
  FROM page ORDER BY ${ORDER}`;
const LAST = Number.MAX_SAFE_INTEGER;
const FIRST = WEIGHT.map(() => LAST);
const COUNT = `SELECT count(*) AS entries, count(DISTINCT kind || target) AS count FROM reports
  WHERE ${WAITING} AND ${MINE}`;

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
interface ListedRow extends ReportRow {
  readonly seen: string;
  readonly people: number;
  readonly decided: string;
}

/**
 * The version covers all that the card shows of the report itself: whatever happens to the thing doesn't outdate it.
 */
export const versionOf = ({ status, category, note, details, title, body, created }: ReportRow): string =>
  fingerprintOf(status, category, note, details, title, body, created);

export interface ReportCards {
  list(
    wanted: { readonly status: ReportFilter; readonly category: string; readonly cursor: string },
    operator: Pick<Operator, 'member' | 'rights'>,
  ): Promise<{ readonly items: ReportedContentItem[]; readonly nextCursor: string | null }>;
  /** Counts the things that wait for somebody, each once, and all reports of them. */
  count(scope: Scope): Promise<{ readonly count: number; readonly entries: number }>;
}

/** Tells why a thing of this kind can't be deleted from a report, where there is another way. */
export const refusalOf = (kind: string): string | undefined => {
  if (kind === 'chat') return 'Chatnachrichten werden über „Chatnachricht prüfen & moderieren“ gelöscht.';
  if (kind === 'user') return 'Konten werden in der Nutzerverwaltung gesperrt.';
  if (kind === 'layer') return 'Ein Second Layer lässt sich nicht als Ganzes löschen.';
  if (kind.startsWith('rating-'))
    return 'Einzelne Bewertungen lassen sich unter „Inhalte“ löschen. Die ID in der Vorschau findet sie dort.';
  return undefined;
};

/** Tells which right the operator lacks to delete anything from here. */
const missingRight = ({ rights: { effective } }: Pick<Operator, 'rights'>): string | undefined => {
  const missing = (['moderation-delete', 'admin-content-report-delete'] as const).find((right) => !effective[right]);
  return missing && `Zum Löschen fehlt dir das Recht „${SERVER_ACTIONS[missing].label}“.`;
};

export function createReportCards(ground: Ground): ReportCards {
  const { search, accounts, people, membership, operators, restrictions } = ground;
  const shared = createSharedItems(ground);
  const reportedThings = createReportedThings(ground);

  function personOf(id: string | null): ReportPerson {
    if (id === null) return { unavailable: true };
    const account = accounts.find(id);
    if (!account) return { id, unavailable: true };
    return {
      id,
      username: account.username,
      displayName: displayNameOf(account, people.profiles.of(account), membership.badges.of(id)),
      role: operators.rightsOf(account).role,
      blocked: restrictions.of(`u:${id}`) !== undefined,
      joined: seconds(account.created),
    };
  }
  /** Tells operators who can't shut people out themselves who can. */
  function whoRestricts(): string {
    const able = operators.roles.all().filter(({ effective }) => effective['admin-restrict']);
    const names = able.slice(0, NAMED).map(({ username }) => username);
    return `Konten sperren können hier: ${[...names, ...(able.length > NAMED ? ['andere'] : [])].join(', ')}.`;
  }
  function cardOf(row: ListedRow, operator: Pick<Operator, 'rights'>): ReportedContentItem {
    const { id, kind, target, author, name, body, category, note } = row;
    const publicThing = shared(kind, target, undefined);
    const thing = reportedThings.thing(kind, target);
    const rated = RATED[kind];
    const looked = thing ?? (rated && { kind: rated, id: target });
    const version = versionOf(row);
    const reportKey = { source: SOURCE, id, version };
    const gone = `Der Inhalt ist nicht mehr öffentlich.${WAITING_STATES.includes(row.status) ? ' Schließe die Meldung.' : ''}`;
    const mayRestrict = kind !== 'user' || operator.rights.effective['admin-restrict'];
    const refusal = mayRestrict ? refusalOf(kind) : whoRestricts();
    const reason = refusal ?? (publicThing ? missingRight(operator) : gone);
    const isPage = kind === 'layer' || kind === 'rating-website';
    const hasWords = row.title !== '' || body !== '' || row.files !== '[]';
    const url = row.room === null ? undefined : (reportedThings.placeOf(kind, target).url ?? undefined);
    const isForAll = row.room === GLOBAL_ROOM;
    const [, waiting] = row.seen.split('-').map(Number);
    const nameAs = (title: string) => nameOfThing({ kind, title, url, isForAll }) || KINDS[kind];
    return {
      ...reportKey,
      status: row.status,
      category,
      categoryLabel: REPORT_REASONS[category] ?? category,
      created: seconds(row.created),
      updated: seconds(row.changed),
      ...(row.details && { details: row.details }),
      kind,
      target,
      author:
        author === null && name !== null ? { ...reportedThings.guestOf(target), displayName: name } : personOf(author),
      reporter: personOf(row.reporter),
      preview: {
        title: row.title && nameAs(row.title),
        body: body.slice(0, BODY),
        bodyTruncated: body.length > BODY,
        snapshot: !publicThing && hasWords,
        unavailable: !publicThing,
        context: { kind: KINDS[kind], id: target },
        capturedAt: seconds(row.created),
        files: (JSON.parse(row.files) as { name: string; mime: string; size: number }[]).map(
          ({ name, mime, size }) => ({ name, mime, size }),
        ),
      },
      publicTarget: {
        kind: kind === 'rating-user' ? 'user' : kind,
        id: target,
        title: nameAs(publicThing?.title || row.title),
        ...(isPage && publicThing && { url: publicThing.body }),
        ...(row.room !== null && { room: row.room }),
        ...(looked && publicThing && { moderationKind: looked.kind, moderationId: looked.id }),
        unavailable: !publicThing,
      },
      ...(note && { staffNote: note }),
      others: { people: row.people, waiting: waiting ?? 0, seen: row.seen, decided: JSON.parse(row.decided) },
      canDelete: reason === undefined,
      ...(reason === undefined
        ? { deleteAction: { action: 'admin-content-report-delete' } }
        : { deletionReason: reason }),
      ...(kind === 'chat' && { moderationReview: { action: 'admin-content-report-chat-detail', ...reportKey } }),
    };
  }

  return {
    async list({ status, category, cursor }, operator) {
      const { parts, self } = scopeOf(operator);
      const states = status === 'all' ? REPORT_STATES : status === 'active' ? WAITING_STATES : [status];
      const before = cursor ? cursor.split('-').map(Number) : FIRST;
      const [, waiting, newest = 0] = before;
      const decidedBefore = states.every((each) => WAITING_STATES.includes(each)) ? 0 : waiting ? LAST : newest;
      const about = [JSON.stringify(parts), self, JSON.stringify(states), category] as const;
      const rows = await search(LIST, ...about, ...before, decidedBefore);
      const shown = rows.slice(0, REPORTS_PAGE);
      const next = rows.length > shown.length ? shown.at(-1) : undefined;
      return {
        items: shown.map((row) => cardOf(row as unknown as ListedRow, operator)),
        nextCursor: next ? WEIGHT.map((name) => next[name]).join('-') : null,
      };
    },
    async count({ parts, self }) {
      const [row] = await search(COUNT, JSON.stringify(parts), self);
      return { count: Number(row?.count), entries: Number(row?.entries) };
    },
  };
}

/** More names help nobody to choose. */
const NAMED = 5;
/** Anyone who looks into reported stars wants to see what they are for. */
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
