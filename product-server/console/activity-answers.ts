// What operators are answered about the log: of what they may do themselves, and all that they did.
import { exactOptional, maxLength, object, picklist, pipe, regex, string } from 'valibot';
import {
  type ACTIVITY_ACTIONS,
  ACTIVITY_EXPORT,
  ACTIVITY_PAGE,
  type ActivityActions,
  OUTCOMES,
} from '../../app/shared/console/activity-actions.ts';
import { type Ground, ReadyJson } from '../endpoint.ts';
import { inSmall } from '../in-small.ts';
import { seconds } from '../seconds.ts';
import { whole } from '../shapes.ts';
import type { Area } from './console-answers.ts';
import { kindsNamed, settingsNamed, TARGET } from './log-targets.ts';
import type { Operator } from './operators.ts';

/** What a file may hold. */
const MOST_BYTES = 4 * 1024 ** 2;

const FOUND = `instr(lower(action), ?7) OR instr(lower(target), ?7) OR kind IN (SELECT value FROM json_each(?8))
  OR actor IN (SELECT id FROM accounts WHERE instr(lower(username), ?7))
  OR target IN (SELECT id FROM accounts WHERE instr(lower(username), ?7))
  OR kind = 'guest' AND target IN (SELECT id FROM guests WHERE instr(words, ?7))
  OR kind = 'institution' AND target IN (SELECT id FROM institutions WHERE instr(${inSmall('name')}, ?7))
  OR target IN (SELECT value FROM json_each(?9))`;
const ENTRY = `json_object('at', at / 1000,
  'actor', json_object('id', actor, 'username', (SELECT username FROM accounts WHERE id = actor)),
  'action', action, 'target', ${TARGET}, 'outcome', outcome, 'correlationId', request, 'permissionRevision', policy,
  'before', json(before), 'after', json(after))`;
/** Put together where they are found: megabytes of them would hold up everybody else. */
const ENTRIES = `SELECT count(*) AS count, max(found) AS found, min(number) AS last,
  CAST(coalesce(group_concat(entry, ',' ORDER BY number DESC), '') AS BLOB) AS entries
FROM (
  SELECT *, count(*) OVER () AS found, row_number() OVER newest AS place, sum(octet_length(entry)) OVER newest AS size
  FROM (SELECT number, ${ENTRY} AS entry FROM operator_log
    WHERE number < ?1 AND (?2 IS NULL OR actor = ?3 OR action IN (SELECT value FROM json_each(?2)))
      AND (?4 = '' OR actor = ?4) AND (?5 = '' OR action = ?5) AND (?6 = '' OR outcome = ?6) AND (?7 = '' OR ${FOUND})
    ORDER BY number DESC LIMIT ?10 + 1)
  WINDOW newest AS (ORDER BY number DESC)
) WHERE place <= ?10 AND size <= ${MOST_BYTES}`;

const filters = {
  query: exactOptional(pipe(string(), maxLength(100))),
  actor: exactOptional(pipe(string(), maxLength(32))),
  eventAction: exactOptional(pipe(string(), maxLength(100))),
  outcome: exactOptional(picklist(['', ...OUTCOMES])),
  cursor: exactOptional(pipe(string(), regex(/^\d{1,15}$/))),
};

export function activityArea({
  operators,
  search: read,
  clock,
}: Ground): Area<ActivityActions, typeof ACTIVITY_ACTIONS> {
  /** `rest` is what the answer says beside its entries, for where the next page begins. */
  async function find(
    wanted: ActivityActions['admin-activity-export']['in'],
    { member, rights }: Operator,
    most: number,
    rest: (next: string | null) => object,
  ): Promise<never> {
    const { query = '', actor = '', eventAction = '', outcome = '', cursor } = wanted;
    const word = query.trim().toLowerCase();
    const held = Object.entries(rights.effective).flatMap(([name, allowed]) => (allowed ? [name] : []));
    const groups = operators.roles.groups().filter(({ name }) => word && name.toLowerCase().includes(word));
    const [found] = await read(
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
      JSON.stringify([...groups.map(({ id }) => id), ...(word ? settingsNamed(word) : [])]),
      most,
    );
    const next = Number(found?.found) > Number(found?.count) ? String(found?.last) : null;
    const frame = JSON.stringify({ ok: true, serverTime: seconds(clock.now()), ...rest(next) });
    const entries = found?.entries as Uint8Array;
    return new ReadyJson([Buffer.from(`${frame.slice(0, -1)},"items":[`), entries, Buffer.from(']}')]) as never;
  }

  return {
    answers: {
      'admin-activity': {
        takes: object({ ...filters, limit: exactOptional(whole(1, ACTIVITY_PAGE)) }),
        run: ({ limit = ACTIVITY_PAGE, ...wanted }, operator) =>
          find(wanted, operator, limit, (next) => ({ more: next !== null, cursor: next })),
      },
      'admin-activity-export': {
        takes: object(filters),
        run: (wanted, operator) =>
          find(wanted, operator, ACTIVITY_EXPORT, (next) => ({
            format: 'json',
            truncated: next !== null,
            nextCursor: next,
          })),
      },
    },
  };
}
