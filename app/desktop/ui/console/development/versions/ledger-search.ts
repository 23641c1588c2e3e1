// Finds versions and changes. Of thousands, each letter looks at texts that were put together once.
import type { LedgerChange, LedgerRelease } from '../../../../../shared/console/review-history.ts';
import type { ReviewWorkspace } from '../../../../../shared/console/review-workspace.ts';

export type LedgerFilter = 'all' | 'pending' | 'published';

export interface FoundRelease {
  readonly release: LedgerRelease;
  /** Missing where nothing fits. */
  readonly changes: readonly LedgerChange[] | undefined;
}

interface SearchableRelease {
  readonly release: LedgerRelease;
  /** Its version and title: anyone who means the whole release sees all of it. */
  readonly name: string;
  /** All that it may be found by. */
  readonly text: string;
  /** Each change with the ids of its areas. */
  readonly changes: readonly string[];
}

/** No term holds it: a text never runs into the next one. */
const APART = '\n';
const inGerman = (texts: readonly string[]) => texts.join(APART).toLocaleLowerCase('de-DE');

const searchTexts = new WeakMap<ReviewWorkspace, readonly SearchableRelease[]>();

function knownIn(workspace: ReviewWorkspace): readonly SearchableRelease[] {
  const before = searchTexts.get(workspace);
  if (before) return before;
  const labels = new Map(workspace.release.areas.map(({ id, label }) => [id, label]));
  const all = (workspace.versionHistory?.releases ?? []).map((release): SearchableRelease => {
    const name = inGerman([release.version ?? '', release.title ?? '']);
    const named = release.changes.flatMap(({ text, areas }) => [text, ...areas.map((id) => labels.get(id) || id)]);
    return {
      release,
      name,
      text: `${name}${APART}${inGerman(named)}`,
      changes: release.changes.map(({ text, areas }) => inGerman([text, ...areas])),
    };
  });
  searchTexts.set(workspace, all);
  return all;
}

/** All of them, in their order. */
export function findReleases(workspace: ReviewWorkspace, search: string, filter: LedgerFilter): FoundRelease[] {
  const term = search.trim().toLocaleLowerCase('de-DE');
  return knownIn(workspace).map(({ release, name, text, changes }) => {
    const isWanted = filter === 'all' || (release.basisState === 'published') === (filter === 'published');
    if (!isWanted || !text.includes(term)) return { release, changes: undefined };
    const isWhole = name.includes(term);
    return { release, changes: release.changes.filter((_, at) => isWhole || changes[at]?.includes(term)) };
  });
}
