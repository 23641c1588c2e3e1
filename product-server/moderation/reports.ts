// What members report. The thing may be gone when somebody looks: each report keeps it as it was.
import type { ShareKind } from '../../app/shared/addresses/share-target.ts';
import type { ReportCategory } from '../../app/shared/moderation/report-reasons.ts';
import type { Text } from '../../app/shared/texts/sources.ts';
import type { Caller } from '../actions.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { inTransaction } from '../migrations.ts';
import { newId } from '../new-id.ts';
import { createRateLimit } from '../rate-limits.ts';
import { createSharedItems } from '../sharing/public-items.ts';
import { createReportedThings } from './reported-things.ts';

const HOUR = 3_600_000;
const MOST = 20;
/** In characters: how much an hour's reports of one member may keep. All who share have four times as much. */
const MOST_KEPT = 1_000_000;
const TOO_MANY: Text = 'Das waren viele Meldungen. Bitte versuche es in einer Stunde noch einmal.';

interface NewReport {
  readonly kind: ShareKind;
  readonly target: string;
  readonly category: ReportCategory;
  readonly details: string;
  readonly requestId: string;
}
type Answer = { readonly duplicate?: true };
interface ReportedContent {
  readonly author: string;
  readonly title: string;
  readonly body: string;
  readonly files?: readonly unknown[];
}

export type AddReport = (report: NewReport, reporter: Pick<Caller<'member'>, 'member' | 'owner'>) => Answer;

export function createReporting(ground: Ground): AddReport {
  const { database, clock, accounts } = ground;
  const find = createSharedItems(ground);
  const { partOf, placeOf } = createReportedThings(ground);
  // The author may take the thing back while somebody says what is wrong with it.
  const findTakenBack = database.prepare(
    `SELECT ifnull(author, '') AS author, ifnull(record ->> 'title', '') AS title,
      ifnull(record ->> 'body', record ->> 'text') AS body FROM protected_copies
      WHERE kind = ? AND target = ? AND role = 'author' AND record IS NOT NULL ORDER BY number DESC LIMIT 1`,
  );
  const findRequest = database.prepare('SELECT duplicate FROM report_requests WHERE account = ? AND request = ?');
  const remember = database.prepare('INSERT INTO report_requests VALUES (?, ?, ?)');
  const findSameReport = database.prepare(
    'SELECT id, status FROM reports WHERE reporter = ? AND kind = ? AND target = ?',
  );
  const countRecent = database.prepare('SELECT count(*) AS count FROM reports WHERE reporter = ? AND created > ?');
  const reword = database.prepare(
    'UPDATE reports SET category = ?, details = ? WHERE reporter = ? AND kind = ? AND target = ?',
  );
  const insert = database.prepare(`INSERT INTO reports
    (id, reporter, kind, part, target, author, category, details, title, body, files, room, name, created, changed)
    VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?14, ?14)`);
  // A report that is opened again stands among the newest.
  const reopen = database.prepare(
    `UPDATE reports SET status = 'open', number = (SELECT max(number) + 1 FROM reports), category = ?, details = ?,
      title = ?, body = ?, files = ?, created = ?6, changed = ?6 WHERE id = ?7`,
  );
  // Reports about somebody who has left tell only that something was reported, and why.
  const silence =
    database.prepare(`UPDATE reports SET status = 'resolved', note = '', details = '', title = '', body = '',
    files = '[]', name = NULL, changed = ? WHERE author = ?`);
  accounts.whenRemoved((id) => void silence.run(clock.now(), id));
  const kept = createRateLimit(clock, MOST_KEPT, HOUR);
  const answer = (duplicate: boolean): Answer => (duplicate ? { duplicate: true } : {});

  return ({ kind, target, category, details, requestId }, { member, owner }) => {
    const earlierRequest = findRequest.get(member.id, requestId);
    if (earlierRequest) {
      // After a lost answer people press once more, and may have written on.
      if (earlierRequest.duplicate === 0) reword.run(category, details, member.id, kind, target);
      return answer(earlierRequest.duplicate === 1);
    }
    // Things of blocked people can be reported, too.
    const item =
      find(kind, target, undefined) ?? (findTakenBack.get(kind, target) as unknown as ReportedContent | undefined);
    if (!item) throw new Refused('Dieser geteilte Inhalt ist nicht verfügbar.', 404);
    if (item.author === member.id) throw new Refused('Eigenes kannst du nicht melden.', 403);
    const earlierReport = findSameReport.get(member.id, kind, target);
    const now = clock.now();
    if (!earlierReport && Number(countRecent.get(member.id, now - HOUR)?.count) >= MOST) {
      throw new Refused(TOO_MANY, 429);
    }
    const add = () => {
      remember.run(member.id, requestId, earlierReport ? 1 : 0);
      const { author, title, body, files = [] }: ReportedContent = item;
      const words = [category, details, title, body, JSON.stringify(files)] as const;
      // If the report was closed, somebody looks at it again: that is what the answer says.
      const isClosed = earlierReport?.status === 'resolved' || earlierReport?.status === 'dismissed';
      if (isClosed) reopen.run(...words, now, String(earlierReport.id));
      if (earlierReport) return;
      const { room, name } = placeOf(kind, target);
      const subject = [kind, partOf(kind, target), target, author || null] as const;
      insert.run(newId(), member.id, ...subject, ...words, room, name, now);
    };
    kept.keep(owner, TOO_MANY, earlierReport ? 0 : details.length + item.body.length, () =>
      inTransaction(database, add),
    );
    return answer(earlierReport !== undefined);
  };
}
