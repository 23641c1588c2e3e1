// Who wants to read of new versions.
import type { DatabaseSync } from 'node:sqlite';

export interface ReleaseMail {
  wants(account: string): boolean;
  choose(account: string, on: boolean): void;
}

export function openReleaseMail(database: DatabaseSync): ReleaseMail {
  const wants = database.prepare('SELECT 1 FROM people_release_mail WHERE account = ?');
  const want = database.prepare('INSERT OR IGNORE INTO people_release_mail VALUES (?)');
  const refuse = database.prepare('DELETE FROM people_release_mail WHERE account = ?');
  return {
    wants: (account) => wants.get(account) !== undefined,
    choose: (account, on) => void (on ? want : refuse).run(account),
  };
}
