// Points at a glance: what earns them, who has how many, and what one account got them for.
import {
  HOLDERS_PAGE,
  LEDGER_PAGE,
  type LevelUpFeed,
  type XpAccountRow,
  type XpOverview,
  type XpRule,
} from '../../../app/shared/console/points-actions.ts';
import type { Role } from '../../../app/shared/console/roles.ts';
import { LEARNING_PROGRAMS } from '../../../app/shared/levels/level-actions.ts';
import { HIGHEST_LEVEL, pointsFor, standingAt } from '../../../app/shared/levels/levels.ts';
import { POINTS_KINDS } from '../../../app/shared/levels/points.ts';
import { searchWords } from '../../../app/shared/search-words.ts';
import type { Ground } from '../../endpoint.ts';
import { holdsAll } from '../../holds-all.ts';
import { seconds } from '../../seconds.ts';

interface PointsQuery {
  readonly search: string;
  readonly offset: number;
  readonly user: string;
  readonly ledgerOffset: number;
}

const kindsOf = (...groups: readonly string[]) =>
  JSON.stringify(POINTS_KINDS.filter(({ group }) => groups.includes(group)).map(({ kind }) => kind));
const WORK = kindsOf('work');
const LABELS = new Map(POINTS_KINDS.map(({ kind, label }) => [kind, label]));

/** The points of those on a page of all accounts, and how many have more: names matter only among these. */
const RANGE = `SELECT min(points) AS least, max(points) AS most, min(above) AS above FROM (
    SELECT points, count(*) AS count, sum(count(*)) OVER (ORDER BY points DESC) - count(*) AS above
    FROM level_members GROUP BY points)
  WHERE above + count > ?1 AND above <= ?1 + ${HOLDERS_PAGE}`;
const ANY_POINTS = { least: 0, most: Number.MAX_SAFE_INTEGER, above: 0 };
/**
 * The query finds the page first, and then what its accounts did: nobody sums up a million bookings. Each account has
 * points from its registration on.
 */
const HOLDERS = `SELECT page.*, (SELECT role FROM account_roles WHERE account = page.id) AS role,
    (SELECT ifnull(sum(points), 0) FROM level_points
      WHERE account = page.id AND kind IN (SELECT value FROM json_each(?1))) AS work
  FROM (SELECT accounts.id, username, points FROM level_members CROSS JOIN accounts ON accounts.id = account
    WHERE ?2 IN ('', account) AND points BETWEEN ?5 AND ?6 AND ${holdsAll('lower(username)', '?3')}
    ORDER BY lower(username) = ?3 ->> 0 DESC, points DESC, username COLLATE NOCASE
    LIMIT ${HOLDERS_PAGE + 1} OFFSET ?4) AS page`;
const LEDGER = `SELECT kind, thing, points, at FROM level_points
  WHERE account = ? AND kind IN (SELECT value FROM json_each(?)) ORDER BY at DESC LIMIT ${LEDGER_PAGE + 1} OFFSET ?`;
const DONE = `SELECT kind, count(*) AS count, sum(points) AS points, min(at) AS first, max(at) AS last
  FROM level_points WHERE account = ? GROUP BY kind`;
/** For queries: the level that `points` bring. All accounts have theirs worked out, so the middle one is asked for first. */
function levelBetween(from: number, to: number): string {
  if (from === to) return String(from);
  const middle = Math.ceil((from + to) / 2);
  return `iif(points < ${pointsFor(middle)}, ${levelBetween(from, middle - 1)}, ${levelBetween(middle, to)})`;
}
const PENDING = `SELECT sum(max(0, ${levelBetween(0, HIGHEST_LEVEL)} - seen)) AS pending FROM level_members`;
const TOLD = 'SELECT ifnull(sum(told), 0) AS published, count(*) AS all_of_them FROM level_told';

const PROGRAMS = { onboarding: 'Onboarding', workspace: 'App-Rundgang' } as const;
const secondsOrNull = (time: unknown) => (time === null || time === undefined ? null : seconds(time));

/** Each thing counts once for an account, also if it is deleted and done anew. */
const PROOFS: Readonly<Record<string, string>> = {
  registration: 'Einmal je Konto',
  onboarding: 'Alle Schritte',
  workspace: 'Alle Bereiche',
  profile: 'Einmal je Konto',
  post: 'Einmal je Beitrag',
  review: 'Einmal je Seite',
  media: 'Einmal je Datei',
  comment: 'Einmal je Beitrag',
  share: 'Einmal je Ziel',
  rating: 'Einmal je Ziel',
  chat: 'Einmal je Chat und Tag',
  friendship: 'Einmal je Person',
  favourite: 'Einmal je Seite',
  moderation: 'Einmal je Meldung',
  feedback: 'Einmal je Vorgang',
  answer: 'Einmal je Rückfrage',
};

function holderIn({ id, username, role, points, work }: Readonly<Record<string, unknown>>): XpAccountRow {
  const progress = standingAt(Number(points));
  return {
    id: String(id),
    username: String(username),
    role: role as Role,
    progress,
    calculatedProgress: progress,
    totals: {
      points: Number(points),
      communityPoints: Number(points) - Number(work),
      workPoints: Number(work),
      legacyWorkPoints: 0,
      legacyWorkIncluded: false,
    },
    synchronized: true,
  };
}

export function createPointsOverview({ search, levels }: Pick<Ground, 'search' | 'levels'>) {
  const { weights, levelUps } = levels;

  async function feed(): Promise<LevelUpFeed> {
    const [[waitingCount], [toldCounts]] = await Promise.all([search(PENDING), search(TOLD)]);
    const { revision, values } = levelUps.setting.now();
    const published = Number(toldCounts?.published);
    return {
      ready: true,
      settings: { enabled: values.enabled, revision },
      counts: {
        pending: Number(waitingCount?.pending),
        published,
        suppressed: Number(toldCounts?.all_of_them) - published,
      },
      retrospective: 'Ausgeschaltet erfährt niemand von einer Stufe, auch nicht von früheren.',
      outbox: 'Eine neue Stufe wird erzählt, sobald das Mitglied sie bestätigt, und jede nur einmal.',
    };
  }

  async function holdersOf(user: string, words: readonly string[], offset: number) {
    const isAll = user === '' && words.length === 0;
    const { least = 0, most = 0, above } = (isAll ? (await search(RANGE, offset))[0] : undefined) ?? ANY_POINTS;
    return search(HOLDERS, WORK, user, JSON.stringify(words), offset - Number(above), least, most);
  }

  return async ({ search: text, offset, user, ledgerOffset }: PointsQuery, isOwner: boolean): Promise<XpOverview> => {
    const { revision, values } = weights.now();
    const [holders, ledger, pointSums, publicFeed] = await Promise.all([
      isOwner ? holdersOf('', searchWords(text), offset) : holdersOf(user, [], 0),
      search(LEDGER, user, WORK, ledgerOffset),
      search(DONE, user),
      isOwner ? feed() : undefined,
    ]);
    const sums = new Map(pointSums.map((row) => [String(row.kind), row]));
    const users = holders.slice(0, HOLDERS_PAGE).map(holderIn);
    const [chosen] = users.some(({ id }) => id === user) ? [] : await holdersOf(user, [], 0);
    return {
      target: user,
      ...(chosen && { account: holderIn(chosen) }),
      policy: {
        revision,
        rules: POINTS_KINDS.map(
          (kind): XpRule => ({
            ...kind,
            points: values[kind.kind] ?? 0,
            explanation: PROOFS[kind.kind] ?? 'Noch kein Nachweis',
          }),
        ),
      },
      policyActivation: { ready: true, reason: '' },
      canEdit: isOwner,
      basis:
        'Bestätigte Community-Aktionen und eindeutige Arbeitsnachweise bestimmen den Fortschritt. Ein neues Gewicht gilt für alles, was danach geschieht. Punkte werden nie weniger.',
      ...(publicFeed && { publicFeed }),
      learning: {
        registrationPoints: values.registration ?? 0,
        programs: Object.entries(PROGRAMS).map(([program, title]) => {
          const finished = sums.get(program);
          return {
            title,
            confirmed: Number(sums.get(`${program} step`)?.count ?? 0),
            total: LEARNING_PROGRAMS[program as keyof typeof PROGRAMS].length,
            completed: finished !== undefined,
            completedAt: secondsOrNull(finished?.first),
            points: values[program] ?? 0,
          };
        }),
      },
      users,
      moreUsers: holders.length > HOLDERS_PAGE,
      ledger: ledger.slice(0, LEDGER_PAGE).map(({ kind, thing, points, at }) => ({
        created: secondsOrNull(at),
        kind: String(kind),
        label: LABELS.get(String(kind)) ?? String(kind),
        points: Number(points),
        status: 'credited',
        provenance: 'Protokoll des Control Rooms',
        identity: String(thing),
      })),
      moreLedger: ledger.length > LEDGER_PAGE,
      community: POINTS_KINDS.filter(({ group }) => group === 'community').flatMap(({ kind, label }) => {
        const row = sums.get(kind);
        if (!row) return [];
        const [firstAt, lastAt] = [secondsOrNull(row.first), secondsOrNull(row.last)];
        const [count, points] = [Number(row.count), Number(row.points)];
        return [{ kind, label, count, points, firstAt, lastAt, classification: 'Community' }];
      }),
    };
  };
}
