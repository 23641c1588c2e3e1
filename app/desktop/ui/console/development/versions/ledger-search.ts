// Finds versions and changes. There are thousands, so their texts are put together once, not with each letter.
import type { LedgerChange, LedgerRelease } from '../../../../../shared/console/review-history.ts';
import type { ReviewWorkspace } from '../../../../../shared/console/review-workspace.ts';

export type LedgerFilter = 'all' | 'pending' | 'published';

export interface FoundRelease {
  readonly release: LedgerRelease;
  /** The changes that fit; missing where nothing fits, neither the version nor any change. */
  readonly changes: readonly LedgerChange[] | undefined;
}

interface SearchableRelease {
  readonly release: LedgerRelease;
  /** The version and its title: anyone who looks for these sees all changes of the release. */
  readonly name: string;
  /** All words by which the release may be found. */
  readonly text: string;
  /** Each change with the ids of its areas. */
  readonly changes: readonly string[];
}

/** What stands between two texts. No search holds it, so a text never runs into the next one. */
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

/** All releases in their order, each with the changes that fit. */
export function findReleases(workspace: ReviewWorkspace, search: string, filter: LedgerFilter): FoundRelease[] {
  const term = search.trim().toLocaleLowerCase('de-DE');
  return knownIn(workspace).map(({ release, name, text, changes }) => {
    const isWanted = filter === 'all' || (release.basisState === 'published') === (filter === 'published');
    if (!isWanted || !text.includes(term)) return { release, changes: undefined };
    const isWhole = name.includes(term);
    return { release, changes: release.changes.filter((_, at) => isWhole || changes[at]?.includes(term)) };
  });
}
