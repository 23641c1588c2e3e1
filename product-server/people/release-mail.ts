// Who wants to read of new versions, and in which language.
import type { DatabaseSync } from 'node:sqlite';
import type { Language } from '../../app/shared/texts/language.ts';

export interface ReleaseMail {
  wants(account: string): boolean;
  order(account: string, language: Language): void;
  stop(account: string): void;
}

export function openReleaseMail(database: DatabaseSync): ReleaseMail {
  const wants = database.prepare('SELECT 1 FROM people_release_mail WHERE account = ?');
  const want = database.prepare('INSERT OR REPLACE INTO people_release_mail VALUES (?, ?)');
  const refuse = database.prepare('DELETE FROM people_release_mail WHERE account = ?');
  return {
    wants: (account) => wants.get(account) !== undefined,
    order: (account, language) => void want.run(account, language),
    stop: (account) => void refuse.run(account),
  };
}
