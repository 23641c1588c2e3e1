// Appeals as the operators read and answer them.
import type { AccessAppeal, AppealsActions } from '../../app/shared/console/appeals-actions.ts';
import { NAMELESS } from '../chat/guests.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { fingerprintOf } from '../fingerprint.ts';
import { blockIn } from '../moderation/restrictions.ts';
import { seconds } from '../seconds.ts';

const MOST = 200;
const ORDER = "ORDER BY status = 'open' DESC, status = 'working' DESC, appeals.created DESC, appeals.id";
const LIST = `SELECT appeals.*, coalesce(username, guests.name) AS name
  FROM (SELECT * FROM appeals ${ORDER} LIMIT ${MOST}) AS appeals
  LEFT JOIN accounts ON accounts.id = substr(person, 3) AND person GLOB 'u:*' LEFT JOIN guests ON guests.id = person
  ${ORDER}`;
const WAITING = "SELECT count(*) AS count FROM appeals WHERE status = 'open'";

const revisionOf = ({ status, response }: Readonly<Record<string, unknown>>) => fingerprintOf(status, response);

type Answer = AppealsActions['admin-appeal-update']['in'];

export interface AnsweringAppeals {
  /** Open appeals come first, then those that are worked on, and of each the newest. */
  list(): Promise<AccessAppeal[]>;
  /** How many are open, those that the list has no room for included. */
  waiting(): Promise<number>;
  /** Gives where the appeal stood before; nothing when there is no such appeal. */
  answer(answer: Answer): string | undefined;
}

export function createAnsweringAppeals({
  database,
  search,
  restrictions,
}: Pick<Ground, 'database' | 'search' | 'restrictions'>): AnsweringAppeals {
  const find = database.prepare('SELECT status, response FROM appeals WHERE id = ?');
  const write = database.prepare('UPDATE appeals SET status = ?, response = ? WHERE id = ?');
  return {
    async list() {
      const rows = await search(LIST);
      return rows.map(({ id, created, name, body, status, response, person }) => ({
        id: String(id),
        created: seconds(created),
        name: String(name ?? NAMELESS),
        body: String(body),
        status: status as AccessAppeal['status'],
        response: String(response ?? ''),
        ...blockIn(restrictions.of(String(person))),
        peer: restrictions.liftedAt(String(person)),
        revision: revisionOf({ status, response }),
      }));
    },
    async waiting() {
      const [row] = await search(WAITING);
      return Number(row?.count);
    },
    answer({ id, status, response, revision }) {
      const before = find.get(id);
      if (!before) return undefined;
      const after = { status, response: response.trim() || null };
      // After a lost answer, the same request comes again.
      const isNews = revisionOf(before) !== revisionOf(after);
      if (isNews && revision !== undefined && revision !== revisionOf(before)) {
        throw Refused.of('Inzwischen hat jemand anderes geantwortet.', 409);
      }
      write.run(after.status, after.response, id);
      return String(before.status);
    },
  };
}
