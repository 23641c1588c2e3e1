// Points are booked by the tables in which things appear: whatever module adds something there, and for whatever
// reason.
import type { DatabaseSync } from 'node:sqlite';
import { sha256 } from '../../platform/files/digest.ts';
import type { Clock } from '../../platform/time/clock.ts';
import { migrate } from '../migrations.ts';

const DAY = 86_400_000;

export function migrateLevels(database: DatabaseSync): void {
  migrate(database, 'levels', TABLES);
  migrate(database, 'level-bookings', BOOKINGS);
}

/**
 * Books points from now on, and once for all that was done before. `pointsOf` tells what a kind is worth at this
 * moment.
 */
export function bookPoints(database: DatabaseSync, clock: Clock, pointsOf: (kind: string) => number): void {
  database.function('points_of', (kind) => pointsOf(String(kind)));
  database.function('level_now', () => clock.now());
  database.function('level_day', () => Math.floor(clock.now() / DAY));
  database.function('mark_of', { deterministic: true, varargs: true }, (...parts) => sha256(JSON.stringify(parts)));
  database.exec(BOOKING);
  migrate(database, 'levels', [...TABLES, EARLIER]);
}

interface Earning {
  readonly kind: string;
  readonly table: string;
  /** The moment at which it counts, where that isn't when the row is added. */
  readonly at?: string;
  // The account, from the row `new`.
  readonly who: string;
  /** The thing counts once for each account, also after it was deleted and done anew. */
  readonly thing: string;
  readonly when?: string;
}

const ITEM = (column: string) => `(SELECT ${column} FROM layer_contents WHERE id = new.content)`;
const FRIENDSHIP = { kind: 'friendship', table: 'people_friendships', at: 'UPDATE OF accepted', when: 'new.accepted' };

const EARNINGS: readonly Earning[] = [
  { kind: 'registration', table: 'accounts', who: 'new.id', thing: "''" },
  {
    kind: 'post',
    table: 'layer_contents',
    who: 'new.author',
    thing: 'mark_of(new.layer, new.title, new.body, new.quote)',
    when: "new.type = 'post'",
  },
  { kind: 'review', table: 'layer_contents', who: 'new.author', thing: 'new.layer', when: "new.type = 'review'" },
  {
    // A gallery item comes with its file.
    kind: 'media',
    table: 'layer_files',
    who: 'new.owner',
    thing: `mark_of(${ITEM('layer')}, new.mime, new.size, new.width, new.height, new.name)`,
    when: `${ITEM('type')} IN ('image', 'video')`,
  },
  {
    kind: 'comment',
    table: 'layer_comments',
    who: 'new.author',
    thing: 'new.content',
    when: `${ITEM('author')} <> new.author`,
  },
  {
    kind: 'comment',
    table: 'people_comments',
    who: 'new.author',
    thing: 'new.post',
    when: '(SELECT author FROM people_posts WHERE id = new.post) <> new.author',
  },
  { kind: 'rating', table: 'layer_ratings', who: 'new.account', thing: 'new.target' },
  { kind: 'share', table: 'people_posts', who: 'new.author', thing: 'new.target', when: 'new.target IS NOT NULL' },
  {
    kind: 'chat',
    table: 'chat_messages',
    who: 'substr(new.person, 3)',
    thing: `new.room || ' ' || (new.at / ${DAY})`,
    when: "new.person GLOB 'u:*'",
  },
  { ...FRIENDSHIP, who: 'new.asker', thing: 'new.asked' },
  { ...FRIENDSHIP, who: 'new.asked', thing: 'new.asker' },
  { kind: 'favourite', table: 'favourites', who: 'new.account', thing: "new.kind || ' ' || new.url" },
  {
    kind: 'profile',
    table: 'people_profiles',
    who: 'new.account',
    thing: "''",
    when: `'' <> new.settings ->> 'avatar' OR '' <> new.settings ->> 'cover'
      OR '' <> trim(new.settings ->> '$.fields.bio')`,
  },
  // Work is done once its row in the console's log says so. A row is written when it begins, and again at its end.
  ...[
    // A later note finishes nothing, nor does somebody else who gives the same answer.
    {
      kind: 'moderation',
      when: `new.kind = 'report' AND new.after ->> 'status' IN ('resolved', 'dismissed')
        AND new.before ->> 'status' IN ('open', 'working')`,
    },
    {
      kind: 'feedback',
      when: `new.action = 'admin-ticket-update' AND new.after ->> 'status' = 'resolved'
        AND new.before ->> 'status' IS NOT 'resolved'`,
    },
    { kind: 'answer', when: "new.action = 'admin-agent-answer' AND new.before ->> 'state' = 'open'" },
  ].flatMap(({ kind, when }) =>
    ['INSERT', 'UPDATE OF outcome'].map((at) => ({
      kind,
      table: 'operator_log',
      at,
      who: 'new.actor',
      thing: 'new.target',
      when: `new.outcome = 'ok' AND new.target IS NOT NULL AND ${when}`,
    })),
  ),
];

const booked = ({ kind, who, thing }: Earning) =>
  `INSERT INTO level_earnings (account, kind, thing) SELECT ${who}, '${kind}', ${thing}`;
const trigger = (earning: Earning, index: number) =>
  `CREATE TEMP TRIGGER level_earned_${index} AFTER ${earning.at ?? 'INSERT'} ON ${earning.table} BEGIN
    ${booked(earning)} WHERE ${earning.when ?? 'true'};
  END;`;
/** The things of these kinds may be people. */
const ABOUT_PEOPLE = "kind IN ('friendship', 'rating', 'share')";

/** Databases count what was done earlier as the second step: no other can join here, but among `BOOKINGS`. */
const TABLES: readonly [string] = [
  `CREATE TABLE level_members (
    account TEXT PRIMARY KEY REFERENCES accounts ON DELETE CASCADE,
    -- They never fall. Those of one day are counted besides.
    points INTEGER NOT NULL DEFAULT 0, today INTEGER NOT NULL DEFAULT 0, day INTEGER NOT NULL DEFAULT 0,
    -- The highest level that the member confirmed.
    seen INTEGER NOT NULL DEFAULT 0, settings TEXT NOT NULL DEFAULT '{}'
  ) WITHOUT ROWID;
  CREATE TABLE level_points (
    account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, kind TEXT NOT NULL, thing TEXT NOT NULL,
    PRIMARY KEY (account, kind, thing)
  ) WITHOUT ROWID;
  CREATE INDEX level_points_about ON level_points (thing) WHERE ${ABOUT_PEOPLE};
  CREATE TRIGGER level_points_forgotten AFTER DELETE ON accounts BEGIN
    DELETE FROM level_points WHERE ${ABOUT_PEOPLE} AND thing = old.id;
  END;

  -- Posts on timelines that tell of a new level.
  CREATE TABLE level_milestones (
    number INTEGER PRIMARY KEY, post TEXT NOT NULL UNIQUE REFERENCES people_posts (id) ON DELETE CASCADE,
    level INTEGER NOT NULL,
    -- Of several at once only the highest is news for everybody.
    news INTEGER NOT NULL
  );
  CREATE INDEX level_milestones_new ON level_milestones (number) WHERE news;`,
];

/** Each booking keeps what it was worth, and its time. Older ones have no time. */
const BOOKINGS = [
  `ALTER TABLE level_points ADD COLUMN points INTEGER NOT NULL DEFAULT 0;
  ALTER TABLE level_points ADD COLUMN at INTEGER;
  UPDATE level_points SET points = CASE kind
    WHEN 'registration' THEN 10 WHEN 'onboarding' THEN 30 WHEN 'workspace' THEN 50 WHEN 'profile' THEN 20
    WHEN 'post' THEN 10 WHEN 'review' THEN 20 WHEN 'media' THEN 10 WHEN 'friendship' THEN 10 WHEN 'favourite' THEN 2
    WHEN 'comment' THEN 5 WHEN 'share' THEN 5 WHEN 'rating' THEN 5 WHEN 'chat' THEN 5 ELSE 0 END;

  -- The levels that a timeline has told of, or was to be silent about: they stay when a post goes.
  CREATE TABLE level_told (
    account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, level INTEGER NOT NULL, told INTEGER NOT NULL,
    PRIMARY KEY (account, level)
  ) WITHOUT ROWID;
  INSERT INTO level_told
    SELECT account, value, 1 FROM level_members
      JOIN json_each('[1,2,3,4,5,6,7,8,9,10,11,12,13,14,15,16,17,18,19,20]') ON value <= seen;`,
  'ALTER TABLE level_told ADD COLUMN private INTEGER NOT NULL DEFAULT 0',
];

/**
 * The view and its triggers belong to this connection, which alone writes and has the functions. Whatever is written to
 * the view counts, unless it did before. There is no OR IGNORE: the statement that was the cause overrules it.
 */
const BOOKING = `CREATE TEMP VIEW level_earnings AS SELECT * FROM level_points;
  CREATE TEMP TRIGGER level_earned INSTEAD OF INSERT ON level_earnings
    WHEN EXISTS (SELECT 1 FROM accounts WHERE id = new.account) AND NOT EXISTS
      (SELECT 1 FROM level_points WHERE account = new.account AND kind = new.kind AND thing = new.thing)
  BEGIN
    INSERT INTO level_points VALUES (new.account, new.kind, new.thing, points_of(new.kind), level_now());
    INSERT INTO level_members (account)
      SELECT new.account WHERE NOT EXISTS (SELECT 1 FROM level_members WHERE account = new.account);
    UPDATE level_members SET points = points + points_of(new.kind),
      today = iif(day = level_day(), today, 0) + points_of(new.kind), day = level_day() WHERE account = new.account;
  END;
  ${EARNINGS.map(trigger).join('\n')}`;

/**
 * Books what was done before there were levels. An earning that joins later needs a step of its own for what was done
 * until then.
 */
const EARLIER = `${EARNINGS.map(
  (earning) => `${booked(earning)} FROM ${earning.table} AS new WHERE ${earning.when ?? 'true'};`,
).join('\n')}
  UPDATE level_members SET today = 0;
  UPDATE level_points SET at = NULL;`;
