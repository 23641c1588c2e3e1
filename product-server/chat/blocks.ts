// Who wants to hear nothing of whom, in chats and in Second Layers. People are `g:` or `u:` and their id.
import type { Ground } from '../endpoint.ts';
import { growChat } from './tables.ts';

export interface Blocks {
  set(owner: string, target: string, on: boolean): void;
  of(owner: string): string[];
  /** One of them has blocked the other. */
  between(one: string, other: string): boolean;
  /** All of whom that is true. */
  apartFrom(person: string): ReadonlySet<string>;
}

/** For queries: the accounts that the reader, their first parameter, wants to hear nothing of. */
export const UNHEARD = "(SELECT substr(target, 3) FROM chat_blocks WHERE owner = 'u:' || ?1)";

export function openBlocks({ database, accounts }: Pick<Ground, 'database' | 'accounts'>): Blocks {
  growChat(database);
  const add = database.prepare('INSERT OR IGNORE INTO chat_blocks VALUES (?, ?)');
  const remove = database.prepare('DELETE FROM chat_blocks WHERE owner = ? AND target = ?');
  const targets = database.prepare('SELECT target FROM chat_blocks WHERE owner = ? ORDER BY target');
  const between = database.prepare(
    'SELECT 1 FROM chat_blocks WHERE (owner = ?1 AND target = ?2) OR (owner = ?2 AND target = ?1)',
  );
  const apart = database.prepare(
    'SELECT target AS other FROM chat_blocks WHERE owner = ?1 UNION SELECT owner FROM chat_blocks WHERE target = ?1',
  );
  const removeAll = database.prepare('DELETE FROM chat_blocks WHERE owner = ?1 OR target = ?1');
  accounts.whenRemoved((id) => void removeAll.run(`u:${id}`));
  return {
    set: (owner, target, on) => void (on ? add : remove).run(owner, target),
    of: (owner) => targets.all(owner).map(({ target }) => String(target)),
    between: (one, other) => between.get(one, other) !== undefined,
    apartFrom: (person) => new Set(apart.all(person).map(({ other }) => String(other))),
  };
}
