// What members report. The thing may be gone when somebody looks: each report keeps it as it was.
import type { ShareKind } from '../../app/shared/addresses/share-target.ts';
import type { ReportCategory } from '../../app/shared/moderation/moderation-actions.ts';
import { type Ground, type Member, Refused } from '../endpoint.ts';
import { newId } from '../new-id.ts';
import { createSharedItems } from '../sharing/public-items.ts';
import { allOrNone, growTables } from '../tables.ts';

const STEPS = [
  `CREATE TABLE reports (
    id TEXT PRIMARY KEY, reporter TEXT REFERENCES accounts ON DELETE SET NULL,
    kind TEXT NOT NULL, target TEXT NOT NULL, author TEXT REFERENCES accounts ON DELETE CASCADE,
    category TEXT NOT NULL, details TEXT NOT NULL, title TEXT NOT NULL, body TEXT NOT NULL, files TEXT NOT NULL,
    created INTEGER NOT NULL, UNIQUE (reporter, kind, target)
  ) WITHOUT ROWID;
  CREATE INDEX reports_about ON reports (author);
  CREATE TABLE report_requests (
    account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, request TEXT NOT NULL, duplicate INTEGER NOT NULL,
    PRIMARY KEY (account, request)
  ) WITHOUT ROWID;`,
];
const HOUR = 3_600_000;
const MOST = 20;

interface NewReport {
  readonly kind: ShareKind;
  readonly target: string;
  readonly category: ReportCategory;
  readonly details: string;
  readonly requestId: string;
}
type Answer = { readonly duplicate?: true };

export interface Reports {
  add(report: NewReport, member: Member): Answer;
}

export function openReports(ground: Ground): Reports {
  const { database, clock } = ground;
  growTables(database, 'reports', STEPS);
  const find = createSharedItems(ground);
  const known = database.prepare('SELECT duplicate FROM report_requests WHERE account = ? AND request = ?');
  const remember = database.prepare('INSERT INTO report_requests VALUES (?, ?, ?)');
  const same = database.prepare('SELECT 1 FROM reports WHERE reporter = ? AND kind = ? AND target = ?');
  const recent = database.prepare('SELECT count(*) AS count FROM reports WHERE reporter = ? AND created > ?');
  const change = database.prepare(
    'UPDATE reports SET category = ?, details = ? WHERE reporter = ? AND kind = ? AND target = ?',
  );
  const insert = database.prepare('INSERT INTO reports VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)');
  const answer = (duplicate: boolean): Answer => (duplicate ? { duplicate: true } : {});

  return {
    add({ kind, target, category, details, requestId }, member) {
      const before = known.get(member.id, requestId);
      if (before) {
        // After a lost answer people press once more, and may have written on.
        if (before.duplicate === 0) change.run(category, details, member.id, kind, target);
        return answer(before.duplicate === 1);
      }
      // Blocked people can be reported, too.
      const item = find(kind, target, undefined);
      if (!item) throw new Refused('Dieser geteilte Inhalt ist nicht verfügbar.', 404);
      if (item.author === member.id) throw new Refused('Eigenes kannst du nicht melden.', 403);
      const duplicate = same.get(member.id, kind, target) !== undefined;
      const now = clock.now();
      if (!duplicate && Number(recent.get(member.id, now - HOUR)?.count) >= MOST) {
        throw new Refused('Das waren viele Meldungen. Bitte versuche es in einer Stunde noch einmal.', 429);
      }
      allOrNone(database, () => {
        remember.run(member.id, requestId, duplicate ? 1 : 0);
        if (duplicate) return;
        const id = newId();
        const { author, title, body, files } = item;
        const as = [title, body, JSON.stringify(files)];
        insert.run(id, member.id, kind, target, author || null, category, details, ...as, now);
      });
      return answer(duplicate);
    },
  };
}
