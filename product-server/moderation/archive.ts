// The deletion archive: what was public and is gone, case by case, whether that was right, and the way back.
import {
  ARCHIVE_PAGE,
  type ArchiveActions,
  type ArchiveCard,
  type ArchivedFile,
  type ArchiveItem,
  type ArchivePerson,
  archiveMediaPath,
  type ReviewCase,
} from '../../app/shared/console/archive-actions.ts';
import type { PublicKind } from '../../app/shared/moderation/public-parts.ts';
import { REPORT_REASONS, type ReportCategory } from '../../app/shared/moderation/report-reasons.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { fingerprintOf } from '../fingerprint.ts';
import { hashOf } from '../hash.ts';
import { seconds } from '../seconds.ts';
import { createContextOf, type KeptRow, previewOf, publicContextOf } from './kept-texts.ts';
import { createRestoring } from './restoring.ts';
import { isWithin, type Scope, within } from './scope.ts';

const LISTED_BODY = 300;
const WHOLE_BODY = 20_000;

const CASES = `SELECT number, cases.removal, cases.kind, part, status, appeal, restored, reason, note, decision,
    copy.author, copy.record, copy.target, role, at, copy.kind AS first, writer.username AS writer, removedBy, remover.username AS remover,
    (SELECT category FROM reports WHERE reports.target = copy.target ORDER BY reports.number DESC LIMIT 1) AS category
  FROM deletion_cases AS cases JOIN protected_copies AS copy USING (number)
  LEFT JOIN accounts AS writer ON writer.id = copy.author LEFT JOIN accounts AS remover ON remover.id = removedBy`;
const LIST = `${CASES} WHERE number < ?1 AND (?2 = 'all' OR cases.kind = ?2) AND (?3 = 'all' OR status = ?3)
  AND ${within('part', 'copy.author', '?4', '?5')} ORDER BY number DESC LIMIT ?6`;

type Row = Readonly<Record<string, unknown>>;
const record = (row: Row) => (row.record === null ? null : JSON.parse(String(row.record)));
const rowOf = (row: Row): KeptRow => ({
  part: (row.first ?? row.kind) as KeptRow['part'],
  target: String(row.target),
  author: row.author === null ? null : String(row.author),
  record: record(row),
});

export interface ArchiveCase {
  readonly item: ArchiveItem;
  readonly rows: readonly KeptRow[];
}

export interface Archive {
  list(wanted: ArchiveActions['admin-archive']['in'], scope: Scope): Promise<ArchiveActions['admin-archive']['out']>;
  /** Finds a case. Refuses one that isn't there for its reader. */
  find(id: string, scope: Scope): ArchiveCase;
  file(id: string, file: string, scope: Scope): ArchivedFile;
  save(id: string, changed: ReviewCase): void;
  /** Puts back what the case holds. It has to run within a transaction. */
  restore(found: ArchiveCase): void;
}

export const filesOf = (rows: readonly KeptRow[]): string[] =>
  rows.flatMap(({ part, target, record }) => (part === 'profile-media' && record ? [target] : []));

export function createArchive(ground: Ground): Archive {
  const { database, search, copies, clock } = ground;
  const restoring = createRestoring(ground);
  const contextOf = createContextOf(ground);
  const findCase = database.prepare(`${CASES} WHERE cases.removal = ?`);
  const listCopies = database.prepare('SELECT * FROM protected_copies WHERE removal = ? ORDER BY number');
  const save = database.prepare(
    'UPDATE deletion_cases SET status = ?, appeal = ?, note = ?, decision = ? WHERE removal = ?',
  );
  const markRestored = database.prepare('UPDATE deletion_cases SET restored = ? WHERE removal = ?');

  const person = (id: unknown, username: unknown): ArchivePerson | undefined =>
    id === null || username === null ? undefined : { id: String(id), username: String(username) };

  function cardOf(row: Row, rows: readonly KeptRow[], most: number): ArchiveCard {
    const [thing] = rows;
    const isErased = row.record === null;
    const author = person(row.author, row.writer);
    const deletedBy = person(row.removedBy, row.remover);
    const guest = thing?.part === 'chat' &&
      !author &&
      thing.record && { id: String(thing.record.person), username: String(thing.record.name) };
    const reported = row.category === null ? '' : REPORT_REASONS[row.category as ReportCategory];
    return {
      id: String(row.removal),
      kind: row.kind as PublicKind,
      preview: previewOf(rows, most),
      ...(thing && publicContextOf(thing)),
      ...((author || guest) && { author: author || (guest as ArchivePerson) }),
      ...(deletedBy && { deletedBy }),
      deletedAt: seconds(row.at),
      reason: String(row.reason) || (row.role === 'author' ? 'Vom Verfasser gelöscht' : reported),
      case: {
        status: row.status as ReviewCase['status'],
        appeal: row.appeal as ReviewCase['appeal'],
        note: String(row.note),
        decision: String(row.decision),
      },
      ...(row.restored !== null && { restoredAt: seconds(row.restored) }),
      ...(isErased && { accountErased: true }),
    };
  }
  function fileOf(id: string, { target, record }: KeptRow): ArchivedFile {
    const { name, mime, size } = record ?? {};
    const verification = copies.files.stateOf(target);
    return {
      id: target,
      name: String(name),
      mime: String(mime),
      size: Number(size),
      available: verification === 'pending' || verification === 'verified',
      verification,
      previewAction: { action: 'admin-archive-file', id, file: target },
      url: archiveMediaPath(id, target),
    };
  }
  function refusalOf(row: Row, rows: readonly KeptRow[], files: readonly ArchivedFile[]): string | undefined {
    if (row.restored !== null) return 'Dieser Inhalt wurde schon wiederhergestellt.';
    if (row.role === 'author' && row.appeal !== 'accepted') {
      return 'Was jemand selbst gelöscht hat, kommt nur mit einem angenommenen Einspruch zurück.';
    }
    if (files.some(({ verification }) => verification === 'pending')) return 'Die Dateien werden noch geprüft.';
    if (files.some(({ verification }) => verification !== 'verified')) return 'Nicht alle Dateien sind unversehrt.';
    return restoring.refusal(rows);
  }

  const archive: Archive = {
    async list({ kind, status, cursor, limit }, { parts, self }) {
      const before = cursor ? Number(cursor) : Number.MAX_SAFE_INTEGER;
      const most = Math.min(limit, ARCHIVE_PAGE);
      const rows = await search(LIST, before, kind, status, JSON.stringify(parts), self, most + 1);
      const shown = rows.slice(0, most);
      const next = rows.length > most ? shown.at(-1) : undefined;
      return {
        items: shown.map((row) => cardOf(row, [rowOf(row)], LISTED_BODY)),
        privateMessagesIncluded: false,
        nextCursor: next ? String(next.number) : null,
      };
    },
    find(id, scope) {
      const row = findCase.get(id);
      if (!row || !isWithin(scope, row.part, row.author)) throw Refused.of('Diesen Vorgang gibt es nicht.', 404);
      const copiedRows = listCopies.all(id);
      const rows = copiedRows.map(rowOf);
      const [thing] = rows;
      const files = rows
        .filter(({ part, record }) => part === 'profile-media' && record)
        .map((each) => fileOf(id, each));
      const refusal = refusalOf(row, rows, files);
      const { status, appeal, note, decision, restored } = row;
      const state = [
        copiedRows.map(({ record }) => record),
        files.map(({ verification }) => verification),
        refusal ?? null,
      ];
      return {
        rows,
        item: {
          ...cardOf(row, rows, WHOLE_BODY),
          context: thing ? contextOf(thing) : '',
          files,
          version: fingerprintOf(status, appeal, note, decision, restored),
          canRestore: refusal === undefined,
          ...(refusal !== undefined && { restoreReason: refusal }),
          currentStateSHA: hashOf(JSON.stringify(state)),
        },
      };
    },
    file(id, file, scope) {
      const found = archive.find(id, scope).item.files.find((each) => each.id === file);
      if (!found?.available) throw Refused.of('Diese Datei ist nicht verfügbar.', 404);
      return found;
    },
    save: (id, { status, appeal, note, decision }) => void save.run(status, appeal, note, decision, id),
    restore({ item, rows }) {
      restoring.restore(rows);
      markRestored.run(clock.now(), item.id);
    },
  };
  return archive;
}
