// What the owner is told of the next state of the web pages.
import type { ReleaseArea, ReviewRelease, WorkingState } from '../../../app/shared/console/review-workspace.ts';
import { releaseInfo, versionLabel } from '../../../app/shared/updates/release-info.ts';
import type { Ground } from '../../endpoint.ts';
import { AREAS, type Change, pagesOf, sinceTick } from '../../publishing/changes.ts';
import type { Review, ReviewedArea } from '../../publishing/review.ts';
import type { PageState } from '../../publishing/states.ts';
import { seconds } from '../../seconds.ts';
import { blockersOf } from './blockers.ts';
import type { ReviewPart } from './parts.ts';
import { versionsWith } from './product-versions.ts';
import { publishingAnswers } from './publishing-answers.ts';

const BUILDING =
  'Ein Arbeitsstand wird gerade gebaut, oder sein Bau brach ab. Bis er vollständig ist, bleibt die Veröffentlichung gesperrt.';

export function publishingPart(ground: Ground): ReviewPart {
  const { publishing, published } = ground;
  const { states, approvals, publication } = publishing;

  const versionOf = (state: PageState) => state.published?.version ?? states.nextVersion();

  function itemOf(working: PageState, change: Change): ReleaseArea['items'][number] {
    const { id, title, before, after, test, files } = change;
    const tick = approvals.lastTick(change);
    const then = tick && states.find(tick.state);
    return {
      ...{ id, title, before, after, test, files },
      approved: approvals.isApproved(change),
      ...(tick && then && { sinceApproval: sinceTick(change, working, tick, then.files) }),
      ...working.notes[`${change.area}/${id}`],
    };
  }
  function areaOf(working: PageState | undefined, area: ReviewedArea): ReleaseArea {
    const { id, label, group } = AREAS.find((each) => each.id === area.id) ?? AREAS[0];
    return {
      ...{ id, label, group },
      changed: area.items.length > 0,
      approved: area.isApproved,
      checksPassed: area.faults.length === 0,
      automatic: area.automaticBy !== undefined,
      components: [id],
      links: pagesOf(area.items, working?.files ?? {}).flatMap(({ title, file }) => [
        { label: `${title} ansehen`, path: `@mobile:${file}` },
        { label: `${title} im Tab`, path: file },
      ]),
      items: working ? area.items.map((item) => itemOf(working, item)) : [],
    };
  }

  function failure(working: PageState | undefined): NonNullable<ReviewRelease['diagnostics']>['lastFailure'] {
    const { id, digest, phase, failedPhase, message, updated, file } = publication.progress() ?? {};
    if (!id || id !== working?.id || digest === undefined || phase !== 'failed') return undefined;
    return {
      ...{ id, digest },
      ...(message !== undefined && { message }),
      ...(updated !== undefined && { at: updated }),
      ...(failedPhase && { phase: failedPhase }),
      ...(file !== undefined && { file }),
    };
  }

  /** How many of the files that change have arrived. */
  function arrived({ areas, state }: Review) {
    const { filesDone = 0 } = publication.progress()?.transfer ?? {};
    const changed = new Set(areas.flatMap(({ items }) => items.flatMap(({ files }) => Object.keys(files))));
    const done = Object.keys(state?.files ?? {}).slice(0, filesDone);
    return { alreadyUpdated: done.filter((file) => changed.has(file)).length, files: changed.size };
  }

  function release(): ReviewRelease {
    const review = publishing.review();
    const { state, served, areas, isBuilding, isPublished, isReady, isAutomatic, base } = review;
    const openPublication = publication.open();
    const items = areas.flatMap((area) => area.items);
    const groups = (['design', 'product'] as const).map((id) => {
      const own = areas.filter((area) => AREAS.some((each) => each.id === area.id && each.group === id));
      const changed = own.filter((area) => area.items.length > 0);
      const approved = changed.length > 0 && changed.every(({ isApproved }) => isApproved);
      return { id, approved, items: own.flatMap((area) => area.items).length };
    });
    const lastFailure = failure(state);
    const compared = base && {
      checkedAt: seconds(base.checkedAt),
      paths: base.files,
      ...(openPublication?.isRunning && { transaction: arrived(review) }),
    };
    return {
      areas: areas.map((area) => areaOf(state, area)),
      approvalRevision: approvals.revision,
      groups,
      ready: isReady,
      alreadyPublished: isPublished,
      automaticPublication: isAutomatic,
      autoReleaseState: {
        ok: !(isAutomatic && lastFailure),
        ...(lastFailure?.message && { message: lastFailure.message }),
      },
      remaining: items.filter((item) => !approvals.isApproved(item)).length,
      changed: items.length,
      errors: [],
      blockers: blockersOf(review),
      published: {
        ...(served && { candidate: served.id, candidateDigest: served.digest }),
        versions: versionsWith(served?.published?.version, published?.()),
      },
      nextVersions: versionsWith(state && versionOf(state), published?.()),
      publicationState: {
        running: openPublication?.isRunning === true,
        recoverable: openPublication?.isRunning === false,
      },
      preparation: isBuilding
        ? {
            state: 'building',
            version: states.nextVersion(),
            message: 'Der nächste Arbeitsstand wird gebaut.',
            at: seconds(review.buildingAt),
          }
        : { state: 'ready' },
      developmentGuard: isBuilding ? { active: true, message: BUILDING } : { active: false },
      diagnostics: { ...(lastFailure && { lastFailure }) },
      ...(compared && { baseline: compared }),
    };
  }

  const workingOf = (state: PageState): WorkingState => ({
    id: state.id,
    digest: state.digest,
    version: versionOf(state),
    designVersion: `D${state.design}`,
    technicalVersion: versionLabel(releaseInfo.technicalVersion, releaseInfo.build),
    createdAt: seconds(state.builtAt),
  });

  return {
    async workspace() {
      await publishing.look();
      const { state, areas } = publishing.review();
      const progress = publication.progress();
      const notes = areas.map(({ id, faults }) => {
        const passed = faults.length === 0;
        return [id, { checks: passed ? { passed } : { passed, note: faults.join(' · ') } }] as const;
      });
      return {
        ...(state && { working: workingOf(state) }),
        components: { pcapp: { checks: {} }, plugin: { checks: {} }, ...Object.fromEntries(notes) },
        transaction: { txid: publication.open()?.state ?? '' },
        ...(progress && { progress }),
      };
    },
    release,
    progress: () => publication.progress(),
    ...publishingAnswers(ground),
  };
}
