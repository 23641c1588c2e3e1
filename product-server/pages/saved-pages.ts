// The pages that members keep, the same on all their devices.
import type { StoredPages } from '../../app/shared/pages/pages-actions.ts';
import { createSavedPagesModel, type SavedPagesDocument } from '../../app/shared/pages/saved-pages.ts';

import { type Ground, Refused } from '../endpoint.ts';
import { newId } from '../new-id.ts';

export interface SavedPages {
  of(account: string): StoredPages;
  save(account: string, document: unknown, expected: string): StoredPages;
}

const { normalize } = createSavedPagesModel();

export function openSavedPages({ database }: Pick<Ground, 'database'>): SavedPages {
  const read = database.prepare('SELECT document, revision FROM saved_pages WHERE account = ?');
  const begin = database.prepare("INSERT OR IGNORE INTO saved_pages VALUES (?, '{}', '')");
  const write = database.prepare(
    'UPDATE saved_pages SET document = ?, revision = ? WHERE account = ? AND revision = ?',
  );
  function of(account: string): StoredPages {
    const { document = '{}', revision = '' } = read.get(account) ?? {};
    return { document: normalize(JSON.parse(String(document))), revision: String(revision) };
  }
  return {
    of,
    save(account, given, expected) {
      const document: SavedPagesDocument = normalize(given);
      const revision = newId();
      begin.run(account);
      if (write.run(JSON.stringify(document), revision, account, expected).changes === 0) {
        // Only its answer was lost.
        const stored = of(account);
        if (JSON.stringify(stored.document) === JSON.stringify(document)) return stored;
        throw new Refused(
          'Die Liste wurde inzwischen auf einem anderen Gerät geändert. Bitte die Änderung wiederholen.',
          409,
        );
      }
      return { document, revision };
    },
  };
}
