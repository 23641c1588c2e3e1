// Guests as the console lists them.
import { USERS_PAGE, type UsersActions } from '../../../app/shared/console/users-actions.ts';
import { searchWords } from '../../../app/shared/search-words.ts';
import type { Ground } from '../../endpoint.ts';
import { holdsAll } from '../../holds-all.ts';
import { blockIn } from '../../moderation/restrictions.ts';
import { seconds } from '../../seconds.ts';

/** A guest who stays away for longer is found only by a search. */
const INACTIVE_DAYS = 90;
const DAY = 86_400_000;

/** Guests who came before an İ counted as an i have it with a dot of its own. */
const WORDS = "replace(words, 'i' || char(0x307), 'i')";
const ROWS = `SELECT id, name, seen FROM guests WHERE iif(?1 = '[]', seen > ?2, ${holdsAll(WORDS, '?1')})
  ORDER BY seen DESC, id LIMIT ${USERS_PAGE + 1} OFFSET ?3`;
const COUNTS = 'SELECT count(*) AS count, count(*) FILTER (WHERE seen > ?1) AS active FROM guests';

type Guests = UsersActions['admin-guests'];

export const guestRows =
  ({ search: read, clock, connections, restrictions }: Ground) =>
  async ({ search = '', offset }: Guests['in']): Promise<Guests['out']> => {
    const since = clock.now() - INACTIVE_DAYS * DAY;
    const [rows, [counts]] = await Promise.all([
      read(ROWS, JSON.stringify(searchWords(search)), since, offset),
      read(COUNTS, since),
    ]);
    const connectedPersons = new Set(Array.from(connections.all(), ({ person }) => person));
    const active = Number(counts?.active);
    return {
      items: rows.slice(0, USERS_PAGE).map((row) => {
        const id = String(row.id);
        const restriction = restrictions.of(id);
        return {
          id,
          name: String(row.name),
          seen: seconds(row.seen),
          blocked: restriction !== undefined,
          ...blockIn(restriction),
          online: connectedPersons.has(id),
          restrictionPeer: restrictions.liftedAt(id),
        };
      }),
      more: rows.length > USERS_PAGE,
      policy: {
        enabled: true,
        inactiveAfterDays: INACTIVE_DAYS,
        retention: 'Verfasste Nachrichten und Sperren bleiben erhalten.',
      },
      counts: { active, inactive: Number(counts?.count) - active },
    };
  };
