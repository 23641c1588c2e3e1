// The messages that operators write: drafts, those that are out, and those that were withdrawn.
import type { MessageContent, MessageTargets } from '../../app/shared/console/messages-actions.ts';
import type { Ground } from '../endpoint.ts';
import { newId } from '../new-id.ts';
import { changedMeanwhile } from '../settings.ts';

/** Times are milliseconds. */
export interface WrittenMessage extends MessageContent {
  readonly id: string;
  readonly revision: number;
  /** Null once the writer's account is gone. */
  readonly writer: string | null;
  readonly created: number;
  readonly published: number | null;
  readonly withdrawn: number | null;
}

export const expiryOf = ({ published, ttl }: Pick<WrittenMessage, 'published' | 'ttl'>): number =>
  (published ?? Number.POSITIVE_INFINITY) + ttl * 1000;

export interface WrittenMessages {
  find(id: string): WrittenMessage | undefined;
  /** The newest message comes first. Where a writer is named, only their own are given. */
  latest(count: number, writer: string | undefined): WrittenMessage[];
  /** Adds a draft. If the writer has said the same in another draft already, it is that one. */
  add(writer: string, content: MessageContent): WrittenMessage;
  /** Changes a draft. Refuses those who saw an older one, unless nothing changes. */
  change(draft: WrittenMessage, revision: number, content: MessageContent): WrittenMessage;
  publish(id: string): void;
  withdraw(id: string): void;
  /** The messages that are out, and not over yet. */
  current(): readonly WrittenMessage[];
  /** The ids of the newest messages that no screen may show any more. */
  withdrawn(): readonly string[];
  /** Forgets who read old messages: that matters only as long as a message is shown. The sums stay. */
  forgetReaders(): void;
}

/** In milliseconds. No message lives longer, so nobody has to hear of it any more. */
const WEEK = 604_800_000;
const MOST_WITHDRAWN = 100;
const COLUMNS = 'id, revision, writer, content, created, published, withdrawn';

const messageIn = ({ content, ...row }: Readonly<Record<string, unknown>>) =>
  ({ ...row, ...JSON.parse(String(content)) }) as WrittenMessage;

export function openWrittenMessages({
  database,
  clock,
  accounts,
}: Pick<Ground, 'database' | 'clock' | 'accounts'>): WrittenMessages {
  const find = database.prepare(`SELECT ${COLUMNS} FROM service_messages WHERE id = ?`);
  const latest = database.prepare(`SELECT ${COLUMNS} FROM service_messages ORDER BY number DESC LIMIT ?`);
  const latestOf = database.prepare(
    `SELECT ${COLUMNS} FROM service_messages WHERE writer = ? ORDER BY number DESC LIMIT ?`,
  );
  const findSame = database.prepare(
    'SELECT id FROM service_messages WHERE writer = ? AND content = ? AND published IS NULL AND withdrawn IS NULL',
  );
  const insert = database.prepare(
    'INSERT INTO service_messages (id, revision, writer, content, created) VALUES (?, 1, ?, ?, ?)',
  );
  const update = database.prepare('UPDATE service_messages SET revision = revision + 1, content = ? WHERE id = ?');
  const publish = database.prepare('UPDATE service_messages SET published = ? WHERE id = ?');
  const withdraw = database.prepare('UPDATE service_messages SET withdrawn = ? WHERE id = ?');
  const noteWithdrawal = database.prepare('INSERT OR IGNORE INTO withdrawn_messages VALUES (?, ?)');
  const current = database.prepare(`SELECT ${COLUMNS} FROM service_messages WHERE published > ? AND withdrawn IS NULL`);
  const findWithdrawn = database.prepare(
    `SELECT id FROM withdrawn_messages WHERE at > ? ORDER BY at DESC LIMIT ${MOST_WITHDRAWN}`,
  );
  const forgetReaders = database.prepare(
    'DELETE FROM service_message_receipts WHERE message IN (SELECT id FROM service_messages WHERE published < ?)',
  );
  const forgetWriter = database.prepare('UPDATE service_messages SET writer = NULL WHERE writer = ?');
  const removeDrafts = database.prepare('DELETE FROM service_messages WHERE writer = ? AND published IS NULL');
  const aimedAt = database.prepare(
    `SELECT ${COLUMNS} FROM service_messages WHERE instr(content, ?) > 0 AND content ->> '$.targets.mode' = 'users'`,
  );
  const retarget = database.prepare('UPDATE service_messages SET content = ? WHERE id = ?');
  accounts.whenRemoved((account) => {
    removeDrafts.run(account);
    forgetWriter.run(account);
    for (const { texts, severity, action, targets, ttl, id } of aimedAt.all(account).map(messageIn)) {
      const userIds = targets.userIds.filter((each) => each !== account);
      retarget.run(textOf({ texts, severity, action, ttl, targets: { ...targets, userIds } }), id);
    }
    return undefined;
  });

  const storedMessage = (id: string) => messageIn(find.get(id) ?? {});
  return {
    find(id) {
      const row = find.get(id);
      return row && messageIn(row);
    },
    latest: (count, writer) => (writer === undefined ? latest.all(count) : latestOf.all(writer, count)).map(messageIn),
    add(writer, content) {
      const before = findSame.get(writer, textOf(content));
      if (before) return storedMessage(String(before.id));
      const id = newId();
      insert.run(id, writer, textOf(content), clock.now());
      return storedMessage(id);
    },
    change(draft, revision, content) {
      if (textOf(draft) === textOf(content)) return draft;
      if (draft.revision !== revision) throw changedMeanwhile();
      update.run(textOf(content), draft.id);
      return storedMessage(draft.id);
    },
    publish: (id) => void publish.run(clock.now(), id),
    withdraw(id) {
      withdraw.run(clock.now(), id);
      noteWithdrawal.run(id, clock.now());
    },
    current: () =>
      current
        .all(clock.now() - WEEK)
        .map(messageIn)
        .filter((message) => expiryOf(message) > clock.now()),
    forgetReaders: () => void forgetReaders.run(clock.now() - WEEK),
    withdrawn: () => findWithdrawn.all(clock.now() - WEEK).map(({ id }) => String(id)),
  };
}

/** The fields always come in the same order: what says the same is the same text. */
function textOf({ texts, severity, action, targets, ttl }: MessageContent): string {
  const { mode, userIds, platforms, minVersion, maxVersion } = targets;
  const to: MessageTargets = { mode, userIds, platforms, minVersion, maxVersion };
  return JSON.stringify({ texts, severity, action, targets: to, ttl });
}
