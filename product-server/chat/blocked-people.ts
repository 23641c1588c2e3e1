// Blocked people: who wants to hear nothing of whom, in chats and in Second Layers. People are `g:` or `u:` and their
// id.
import { createCache } from '../cache.ts';
import { type Ground, Refused } from '../endpoint.ts';

export interface BlockedPeople {
  set(owner: string, target: string, on: boolean): void;
  of(owner: string): readonly string[];
  /** Whether one of them has blocked the other. */
  between(one: string, other: string): boolean;
  /** Everybody whom the person has blocked, or who has blocked them. */
  apartFrom(person: string): ReadonlySet<string>;
}

/** For queries: the accounts that the reader, their first parameter, wants to hear nothing of. */
export const BLOCKED = "(SELECT substr(target, 3) FROM chat_blocks WHERE owner = 'u:' || ?1)";

const MOST_OF_ONE = 2000;
/** People whose blocks are remembered. Hardly anybody has one. */
const MOST = 20_000;
const NOBODY = { own: [], apart: new Set<string>() };

export function openBlockedPeople({ database, accounts }: Pick<Ground, 'database' | 'accounts'>): BlockedPeople {
  const add = database.prepare('INSERT INTO chat_blocks VALUES (?, ?)');
  const remove = database.prepare('DELETE FROM chat_blocks WHERE owner = ? AND target = ?');
  const targets = database.prepare('SELECT target AS other FROM chat_blocks WHERE owner = ? ORDER BY target');
  const owners = database.prepare('SELECT owner AS other FROM chat_blocks WHERE target = ?');
  const removeAll = database.prepare('DELETE FROM chat_blocks WHERE owner = ?1 OR target = ?1');
  accounts.whenRemoved((id) => void removeAll.run(`u:${id}`));
  /** Everybody who is named in a list is looked up in it. */
  const blockLists = createCache(database, {
    most: MOST,
    changes: [
      { table: 'chat_blocks', at: 'INSERT', keys: ['new.owner', 'new.target'] },
      { table: 'chat_blocks', at: 'DELETE', keys: ['old.owner', 'old.target'] },
    ],
    find(person) {
      const [own, others] = [targets, owners].map((rows) => rows.all(person).map(({ other }) => String(other)));
      return own?.length || others?.length
        ? { own: own ?? [], apart: new Set([...(own ?? []), ...(others ?? [])]) }
        : NOBODY;
    },
  });
  return {
    set(owner, target, on) {
      if (!on) return void remove.run(owner, target);
      const { own } = blockLists.get(owner);
      if (own.includes(target)) return;
      if (own.length >= MOST_OF_ONE) {
        throw new Refused('Du hast schon 2.000 Personen blockiert. Bitte zuerst eine Blockierung aufheben.');
      }
      add.run(owner, target);
    },
    of: (owner) => blockLists.get(owner).own,
    between: (one, other) => blockLists.get(one).apart.has(other),
    apartFrom: (person) => blockLists.get(person).apart,
  };
}
