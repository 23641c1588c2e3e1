// What operators are answered about the log: of what they may do themselves, and all that they did.
import { exactOptional, maxLength, object, picklist, pipe, regex, string } from 'valibot';
import {
  type ACTIVITY_ACTIONS,
  ACTIVITY_EXPORT,
  ACTIVITY_PAGE,
  type ActivityActions,
  type ActivityEntry,
  OUTCOMES,
} from '../../app/shared/console/activity-actions.ts';
import type { Ground } from '../endpoint.ts';
import type { Rows } from '../reader.ts';
import { seconds } from '../seconds.ts';
import { whole } from '../shapes.ts';
import type { Area } from './console-answers.ts';
import { kindsNamed, TARGET_NAME, targetText } from './log-targets.ts';
import type { Operator } from './operators.ts';

/** In bytes: what a file may hold. */
const MOST_BYTES = 4 * 1024 ** 2;
/** Of an entry, beside its states. */
const FRAME_BYTES = 512;

const FOUND = `instr(lower(action), ?7) OR instr(lower(target), ?7) OR kind IN (SELECT value FROM json_each(?8))
  OR actor IN (SELECT id FROM accounts WHERE instr(lower(username), ?7))
  OR target IN (SELECT id FROM accounts WHERE instr(lower(username), ?7))
  OR kind = 'guest' AND target IN (SELECT id FROM guests WHERE instr(words, ?7))
  OR target IN (SELECT value FROM json_each(?9))`;
const ENTRIES = `SELECT * FROM (
  SELECT *, count(*) OVER () AS found,
    sum(octet_length(coalesce(before, '')) + octet_length(coalesce(after, '')) + ${FRAME_BYTES})
      OVER (ORDER BY number DESC) AS size
  FROM (SELECT *, (SELECT username FROM accounts WHERE id = actor) AS username, ${TARGET_NAME} AS name
    FROM operator_log
    WHERE number < ?1 AND (?2 IS NULL OR actor = ?3 OR action IN (SELECT value FROM json_each(?2)))
      AND (?4 = '' OR actor = ?4) AND (?5 = '' OR action = ?5) AND (?6 = '' OR outcome = ?6) AND (?7 = '' OR ${FOUND})
    ORDER BY number DESC LIMIT ?10)
) WHERE size <= ${MOST_BYTES} ORDER BY number DESC`;

const filters = {
  query: exactOptional(pipe(string(), maxLength(100))),
  actor: exactOptional(pipe(string(), maxLength(32))),
  eventAction: exactOptional(pipe(string(), maxLength(100))),
  outcome: exactOptional(picklist(['', ...OUTCOMES])),
  cursor: exactOptional(pipe(string(), regex(/^\d{1,15}$/))),
};

function entryOf(row: Rows[number]): ActivityEntry {
  const state = (column: 'before' | 'after') =>
    row[column] === null ? {} : { [column]: JSON.parse(String(row[column])) };
  return {
    at: seconds(row.at),
    actor: row.username === null ? {} : { id: String(row.actor), username: String(row.username) },
    action: String(row.action),
    target: targetText(row.kind, row.target, row.name),
    outcome: row.outcome as ActivityEntry['outcome'],
    correlationId: String(row.request),
    permissionRevision: String(row.policy),
    ...state('before'),
    ...state('after'),
  };
}

export function activityArea({ operators, search: read }: Ground): Area<ActivityActions, typeof ACTIVITY_ACTIONS> {
  async function find(
    wanted: ActivityActions['admin-activity-export']['in'],
    { member, rights }: Operator,
    most: number,
  ): Promise<{ readonly items: ActivityEntry[]; readonly next: string | null }> {
    const { query = '', actor = '', eventAction = '', outcome = '', cursor } = wanted;
    const word = query.trim().toLowerCase();
    const held = Object.entries(rights.effective).flatMap(([name, allowed]) => (allowed ? [name] : []));
    const groups = operators.roles.groups().filter(({ name }) => word && name.toLowerCase().includes(word));
    const rows = await read(
      ENTRIES,
      Number(cursor ?? Number.MAX_SAFE_INTEGER),
      // Owners also read what an older server did.
      rights.role === 'owner' ? null : JSON.stringify(held),
      member.id,
      actor.trim(),
      eventAction.trim(),
      outcome,
      word,
      JSON.stringify(word ? kindsNamed(word) : []),
      JSON.stringify(groups.map(({ id }) => id)),
      most + 1,
    );
    const shown = rows.slice(0, most);
    const last = shown.at(-1);
    return { items: shown.map(entryOf), next: last && Number(last.found) > shown.length ? String(last.number) : null };
  }

  return {
    answers: {
      'admin-activity': {
        takes: object({ ...filters, limit: exactOptional(whole(1, ACTIVITY_PAGE)) }),
        async run({ limit = ACTIVITY_PAGE, ...wanted }, operator) {
          const { items, next } = await find(wanted, operator, limit);
          return { items, more: next !== null, cursor: next };
        },
      },
      'admin-activity-export': {
        takes: object(filters),
        async run(wanted, operator) {
          const { items, next } = await find(wanted, operator, ACTIVITY_EXPORT);
          return { format: 'json', items, truncated: next !== null, nextCursor: next };
        },
      },
    },
  };
}
