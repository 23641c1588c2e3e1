// The pages that members keep, the same on all their devices.
import type { StoredPages } from '../../app/shared/pages/pages-actions.ts';
import { createSavedPagesModel, type SavedPagesDocument } from '../../app/shared/pages/saved-pages.ts';

import { type Ground, Refused } from '../endpoint.ts';
import { newId } from '../new-id.ts';
import { TOO_MUCH_WRITTEN } from '../rate-limits.ts';

export interface SavedPages {
  of(account: string): StoredPages;
  /** What the list is longer than before counts as written by its owner. */
  save(account: string, document: unknown, expected: string, owner: string): Promise<StoredPages>;
}

const { normalize, normalizeInSteps } = createSavedPagesModel();

export function openSavedPages({
  database,
  pause,
  written,
}: Pick<Ground, 'database' | 'pause' | 'written'>): SavedPages {
  const read = database.prepare('SELECT document, revision FROM saved_pages WHERE account = ?');
  const length = database.prepare('SELECT length(document) AS length FROM saved_pages WHERE account = ?');
  const begin = database.prepare("INSERT OR IGNORE INTO saved_pages VALUES (?, '{}', '')");
  const write = database.prepare(
    'UPDATE saved_pages SET document = ?, revision = ? WHERE account = ? AND revision = ?',
  );
  async function soundDocument(given: unknown): Promise<SavedPagesDocument> {
    const steps = normalizeInSteps(given);
    for (;;) {
      const step = steps.next();
      if (step.done) return step.value;
      await pause();
    }
  }
  return {
    of(account) {
      const { document, revision } = read.get(account) ?? {};
      // The document was made sound when it was saved.
      return revision
        ? { document: JSON.parse(String(document)), revision: String(revision) }
        : { document: normalize({}), revision: '' };
    },
    async save(account, given, expected, owner) {
      const document = await soundDocument(given);
      const text = JSON.stringify(document);
      const revision = newId();
      const growth = text.length - Number(length.get(account)?.length ?? 0);
      return written.keep(owner, TOO_MUCH_WRITTEN, growth, () => {
        begin.run(account);
        if (write.run(text, revision, account, expected).changes > 0) return { document, revision };
        // The list may be saved already, and only the answer was lost.
        const stored = read.get(account);
        if (stored?.document === text) return { document, revision: String(stored.revision) };
        throw new Refused(
          'Die Liste wurde inzwischen auf einem anderen Gerät geändert. Bitte die Änderung wiederholen.',
          409,
        );
      });
    },
  };
}
