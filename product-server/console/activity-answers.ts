// What operators are answered about the log: of what they may do themselves, and all that they did.
import { exactOptional, maxLength, object, picklist, pipe, regex, string } from 'valibot';
import {
  type ACTIVITY_ACTIONS,
  ACTIVITY_EXPORT,
  ACTIVITY_PAGE,
  type ActivityActions,
  OUTCOMES,
} from '../../app/shared/console/activity-actions.ts';
import { searchWords } from '../../app/shared/search-words.ts';
import { type Ground, ReadyJson } from '../endpoint.ts';
import { patternOfLongest, smallHoldsAll } from '../holds-all.ts';
import { scopeOf } from '../moderation/scope.ts';
import type { Read } from '../read-thread.ts';
import { whole } from '../schemas.ts';
import { seconds } from '../seconds.ts';
import type { Area } from './console-answers.ts';
import { searchedFor, targetFor } from './log-targets.ts';
import type { Operator } from './operators.ts';

/** In bytes: the most that an exported file may hold. */
const MOST_BYTES = 4 * 1024 ** 2;

/** How many rows are looked through at once: other searches come in between. */
const SLICE = 2500;

const READER = { parts: '?1', archived: '?2', self: '?3' };
const NEWEST = 'SELECT ifnull(max(number), 0) AS number FROM operator_log';
const WANTED = `FROM operator_log
  WHERE number <= ?4 AND number > ?4 - ${SLICE} AND (?5 IS NULL OR actor = ?6 OR action IN (SELECT value FROM json_each(?5)))
    AND (?7 = '' OR actor = ?7) AND (?8 = '' OR action = ?8) AND (?9 = '' OR outcome = ?9) ORDER BY number DESC`;
const LISTED = `SELECT number ${WANTED} LIMIT ?10`;
/** A limit without a number keeps a row's words from being put together anew for each word that somebody looks for. */
const SEARCHED = `SELECT number FROM (SELECT number, ${searchedFor(READER)} AS words ${WANTED} LIMIT -1 OFFSET 0)
  WHERE ${smallHoldsAll('words', '?11', '?12')} LIMIT ?10`;

const ENTRY = `json_object('at', at / 1000,
  'actor', json_object('id', actor, 'username', (SELECT username FROM accounts WHERE id = actor)),
  'action', action, 'target', ${targetFor(READER)}, 'outcome', outcome, 'correlationId', request,
  'permissionRevision', policy, 'before', json(before), 'after', json(after))`;
/** The entries are put together in the thread that finds them: megabytes of them would hold up everybody else. */
const ENTRIES = `SELECT count(*) AS count, min(number) AS last,
  CAST(coalesce(group_concat(entry, ',' ORDER BY number DESC), '') AS BLOB) AS entries
FROM (
  SELECT *, sum(octet_length(entry)) OVER (ORDER BY number DESC) AS size
  FROM (SELECT number, ${ENTRY} AS entry FROM operator_log WHERE number IN (SELECT value FROM json_each(?4)))
) WHERE size <= ${MOST_BYTES}`;

const filters = {
  query: exactOptional(pipe(string(), maxLength(100))),
  actor: exactOptional(pipe(string(), maxLength(32))),
  eventAction: exactOptional(pipe(string(), maxLength(100))),
  outcome: exactOptional(picklist(['', ...OUTCOMES])),
  cursor: exactOptional(pipe(string(), regex(/^\d{1,15}$/))),
};

export function activityArea({ search, scan, clock }: Ground): Area<ActivityActions, typeof ACTIVITY_ACTIONS> {
  /** `restOfAnswer` gives what the answer says beside its entries, for the place where the next page begins. */
  async function list(
    filter: ActivityActions['admin-activity-export']['in'],
    operator: Operator,
    most: number,
    restOfAnswer: (next: string | null) => object,
  ): Promise<never> {
    const { member, rights } = operator;
    const { query = '', actor = '', eventAction = '', outcome = '', cursor } = filter;
    const wordsSought = searchWords(query);
    const held = Object.entries(rights.effective).flatMap(([name, allowed]) => (allowed ? [name] : []));
    const { parts, self } = scopeOf(operator);
    const archived = rights.effective['admin-archive'] ? parts : [];
    const reader = [JSON.stringify(parts), JSON.stringify(archived), self] as const;
    // Owners also read what an older server did.
    const allowed = rights.role === 'owner' ? null : JSON.stringify(held);
    const sought = wordsSought.length > 0 ? [JSON.stringify(wordsSought), patternOfLongest(wordsSought)] : [];
    const rowsFrom = (from: number, read: Read) => {
      const narrowed = [from, allowed, member.id, actor.trim(), eventAction.trim(), outcome] as const;
      return read(sought.length > 0 ? SEARCHED : LISTED, ...reader, ...narrowed, most + 1, ...sought);
    };
    const numbers: unknown[] = [];
    const newest = Number((await search(NEWEST))[0]?.number);
    // A number that somebody made up would keep both threads at work for years.
    let from = cursor ? Math.min(Number(cursor) - 1, newest) : newest;
    // Two threads look, each into a part of its own.
    for (; from > 0 && numbers.length <= most; from -= 2 * SLICE) {
      const parts = await Promise.all([rowsFrom(from, search), rowsFrom(from - SLICE, scan)]);
      numbers.push(...parts.flat().map(({ number }) => number));
    }
    const [found] = await search(ENTRIES, ...reader, JSON.stringify(numbers.slice(0, most)));
    const next = numbers.length > Number(found?.count) ? String(found?.last) : null;
    const frame = JSON.stringify({ ok: true, serverTime: seconds(clock.now()), ...restOfAnswer(next) });
    const entries = found?.entries as Uint8Array;
    return new ReadyJson([Buffer.from(`${frame.slice(0, -1)},"items":[`), entries, Buffer.from(']}')]) as never;
  }

  return {
    answers: {
      'admin-activity': {
        takes: object({ ...filters, limit: exactOptional(whole(1, ACTIVITY_PAGE)) }),
        run: ({ limit = ACTIVITY_PAGE, ...wanted }, operator) =>
          list(wanted, operator, limit, (next) => ({ more: next !== null, cursor: next })),
      },
      'admin-activity-export': {
        takes: object(filters),
        run: (wanted, operator) =>
          list(wanted, operator, ACTIVITY_EXPORT, (next) => ({
            format: 'json',
            truncated: next !== null,
            nextCursor: next,
          })),
      },
    },
  };
}
