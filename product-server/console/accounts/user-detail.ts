// What somebody has published: public things alone, and enough to judge them by.
import type { UserDetail } from '../../../app/shared/console/users-actions.ts';
import type { RatedKind } from '../../../app/shared/layers/ratings.ts';
import type { Ground } from '../../endpoint.ts';
import { hourInBerlin, inBerlin } from '../../in-berlin.ts';
import { isPublicPost } from '../../people/rights.ts';
import { seconds } from '../../seconds.ts';
import { createSharedItems } from '../../sharing/public-items.ts';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;
const DAYS = 30;
const NEWEST = 10;
const EXCERPT = 300;

/** The condition for a person to have written the post: the service writes one by itself when a level is confirmed. */
const WRITTEN = "audience = 'public' AND item.id NOT IN (SELECT post FROM level_milestones)";
/** The queries give `created`, `type`, `title` and `body` of what ?1 published, each with the newest first. */
const PUBLISHED = [
  `SELECT created, type, title, body FROM layer_contents WHERE author = ?1 ORDER BY rowid DESC`,
  `SELECT created, 'comment' AS type, '' AS title, body FROM layer_comments WHERE author = ?1 ORDER BY created DESC`,
  `SELECT created, 'profile-post' AS type, '' AS title, body FROM people_posts AS item
    WHERE author = ?1 AND ${WRITTEN} ORDER BY number DESC`,
  `SELECT created, 'comment' AS type, '' AS title, body FROM people_comments
    WHERE author = ?1 AND ${isPublicPost('post')} ORDER BY created DESC`,
];
const union = (rest: string) => PUBLISHED.map((sql) => `SELECT * FROM (${sql} ${rest})`).join(' UNION ALL ');

const COUNTS = `SELECT type, count(*) AS count FROM (${union('')}) GROUP BY type`;
const HOURS = `SELECT created / ${HOUR} AS hour, count(*) AS count FROM (${union('')}) WHERE created > ?2 GROUP BY hour`;
const RECENT = `SELECT created, type, title, substr(body, 1, ${EXCERPT}) AS body FROM (${union(`LIMIT ${NEWEST}`)})
  ORDER BY created DESC LIMIT ${NEWEST}`;
const RATED = `SELECT kind, target, avg(stars) AS stars FROM layer_ratings
  WHERE account = ?1 AND (kind <> 'profile-post' OR ${isPublicPost('target')}) GROUP BY kind, target`;
const RATINGS = `SELECT rated.*, created, (SELECT count(*) FROM (${RATED})) AS count FROM (${RATED}) AS rated
  LEFT JOIN rating_names AS name ON (name.account, name.kind, name.target) = (?1, rated.kind, rated.target)
  ORDER BY name.rowid DESC LIMIT ${NEWEST}`;

const TYPES: Readonly<Record<string, string>> = {
  post: 'Beitrag',
  review: 'Rezension',
  image: 'Bild',
  video: 'Video',
  comment: 'Kommentar',
  'profile-post': 'Chronikbeitrag',
};
const RATED_KINDS: Readonly<Record<RatedKind, string>> = {
  website: 'Webseite',
  content: 'Beitrag',
  user: 'Person',
  'profile-post': 'Chronikbeitrag',
};

const dayAndMonth = inBerlin({ day: '2-digit', month: '2-digit' });

/** The last days up to now, by their dates in Berlin. */
function lastDays(now: number): string[] {
  // Counted from noon, no change of the clocks leads to another day.
  const noon = now + (12 - hourInBerlin(now)) * HOUR;
  return Array.from({ length: DAYS }, (_, index) => dayAndMonth.format(noon - (DAYS - 1 - index) * DAY));
}

export type PublishedSummary = Pick<UserDetail, 'activePublishingDays' | 'counts' | 'days' | 'recent' | 'ratings'>;

export function createPublished(ground: Ground): (account: string) => Promise<PublishedSummary> {
  const { search, clock } = ground;
  const shared = createSharedItems(ground);

  return async (account) => {
    const now = clock.now();
    const [types, hours, recent, ratings] = await Promise.all([
      search(COUNTS, account),
      search(HOURS, account, now - (DAYS + 1) * DAY),
      search(RECENT, account),
      search(RATINGS, account),
    ]);
    const counted = new Map(types.map(({ type, count }) => [type, Number(count)]));
    const countOf = (type: string) => counted.get(type) ?? 0;
    const perDay = new Map(lastDays(now).map((day) => [day, 0]));
    for (const { hour, count } of hours) {
      const day = dayAndMonth.format(Number(hour) * HOUR);
      const before = perDay.get(day);
      if (before !== undefined) perDay.set(day, before + Number(count));
    }
    return {
      activePublishingDays: [...perDay.values()].filter(Boolean).length,
      counts: {
        posts: countOf('post'),
        reviews: countOf('review'),
        photos: countOf('image'),
        videos: countOf('video'),
        comments: countOf('comment'),
        profilePosts: countOf('profile-post'),
        ratings: Number(ratings[0]?.count ?? 0),
      },
      days: Array.from(perDay, ([day, count]) => ({ day, count })),
      recent: recent.map(({ created, type, title, body }) => ({
        created: seconds(created),
        type: TYPES[String(type)] ?? String(type),
        title: String(title),
        body: String(body),
      })),
      ratings: ratings.map(({ created, kind, target, stars }) => {
        const rated = kind as RatedKind;
        const { title = '', body = '' } = shared(`rating-${rated}`, String(target), undefined) ?? {};
        return {
          updated: created === null ? null : seconds(created),
          kind: RATED_KINDS[rated],
          target: title || body.slice(0, EXCERPT),
          stars: Math.round(Number(stars) * 10) / 10,
        };
      }),
    };
  };
}
