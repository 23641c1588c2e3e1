// Pages that the user hid for good, in every browser. The rest of their sites isn't hidden.
import { projectPublicTab } from '../../shared/addresses/public-tab-context.ts';
import { canonicalize } from '../../shared/addresses/urls.ts';

const MOST = 500;

export interface PageRules {
  has(url: string): boolean;
  list(): string[];
  /** False when the address names no page, or the list is full. */
  set(url: string, hidden: boolean): boolean;
}

/** A hidden page that counts as private by now is shown as the home of its site, so the user stays hidden there. */
const pageOf = (saved: unknown): string | null =>
  canonicalize(saved) ?? (typeof saved === 'string' ? canonicalize(projectPublicTab({ url: saved })?.url) : null);

export function pageRules(saved: readonly unknown[]): PageRules {
  const pages = new Set(
    saved
      .map(pageOf)
      .filter((page) => page !== null)
      .slice(0, MOST),
  );
  return {
    has(url) {
      const page = pages.size === 0 ? null : canonicalize(url);
      return page !== null && pages.has(page);
    },
    list: () => [...pages],
    set(url, hidden) {
      const page = canonicalize(url);
      if (page === null || (hidden && !pages.has(page) && pages.size >= MOST)) return false;
      if (hidden) pages.add(page);
      else pages.delete(page);
      return true;
    },
  };
}
