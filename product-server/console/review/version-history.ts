// Every publication with what it changed, and before them the state that waits for the next one.
import type { LedgerChange, LedgerRelease, VersionLedger } from '../../../app/shared/console/review-history.ts';
import type { Publishing } from '../../publishing/publishing.ts';
import type { Review } from '../../publishing/review.ts';
import type { PublishedChange, PublishedState } from '../../publishing/states.ts';
import { seconds } from '../../seconds.ts';

const AS_LIST = new Intl.ListFormat('de-DE');
/** How many pages are named. */
const NAMED = 3;

/** "Kontoseite und Anleitung": nobody writes titles, so the pages have to do. */
export function pagesIn(changes: readonly Pick<PublishedChange, 'title'>[]): string {
  const pages = [...new Set(changes.map(({ title }) => title.replace(' · Aussehen', '')))];
  const others = pages.length - NAMED;
  return AS_LIST.format(others > 1 ? [...pages.slice(0, NAMED), `${others} weitere`] : pages);
}

const artifactOf = (id: string) => [{ path: `/review.php/c/${id}/index.html` }];

function waiting(version: string, { state, areas }: Review, { approvals }: Publishing): LedgerRelease | undefined {
  if (!state) return undefined;
  const items = areas.flatMap((area) => area.items);
  const changes = items.map((item): LedgerChange => {
    const { area, id, title, after } = item;
    const approved = approvals.isApproved(item);
    return {
      id: `${area}/${id}`,
      text: title,
      detail: after,
      areas: [area],
      basisState: approved ? 'included' : 'open',
      itemLinks: [{ area, item: id, title, approved }],
      reviewRequired: true,
    };
  });
  return {
    id: state.id,
    version,
    title: pagesIn(items),
    basisState: changes.every(({ basisState }) => basisState === 'included') ? 'included' : 'open',
    at: seconds(state.builtAt),
    sourceStatus: 'In Prüfung',
    artifactLinks: artifactOf(state.id),
    changes,
  };
}

const releaseOf = ({ id, origin, version, at, changes }: PublishedState): LedgerRelease => ({
  id,
  version,
  title: pagesIn(changes),
  basisState: 'published',
  at: seconds(at),
  sourceStatus: origin === 'start' ? 'Mit dem Start des Servers gekommen' : 'Veröffentlicht',
  changes: changes.map(({ area, item, title }) => ({
    id: `${area}/${item}`,
    text: title,
    areas: [area],
    basisState: 'published',
  })),
});

/**
 * The history is asked for every few seconds, and there may be thousands of changes: what is published stays as it is.
 */
export function createVersionHistory(publishing: Publishing): () => VersionLedger {
  const { states } = publishing;
  let known: { readonly newest: string | undefined; readonly releases: readonly LedgerRelease[] } | undefined;

  function published(): readonly LedgerRelease[] {
    const newest = states.served()?.id;
    if (known?.newest !== newest) known = { newest, releases: states.released().map(releaseOf) };
    return known?.releases ?? [];
  }

  return () => {
    const review = publishing.review();
    const nextVersion = review.isPublished ? undefined : waiting(states.nextVersion(), review, publishing);
    const keptIds = new Set(states.history().map(({ id }) => id));
    const earlier = published().map((release) =>
      keptIds.has(release.id) ? { ...release, artifactLinks: artifactOf(release.id) } : release,
    );
    const releases = nextVersion ? [nextVersion, ...earlier] : earlier;
    const required = nextVersion?.changes.length ?? 0;
    return {
      enabled: true,
      counts: {
        releases: releases.length,
        changes: releases.reduce((sum, { changes }) => sum + changes.length, 0),
        // Each change is an item, so none is without one.
        covered: required,
        required,
      },
      releases,
    };
  };
}
