// Publishing the web pages: what the next state changes, what the owner approved of it, and when it goes to everybody.
//   states.ts         what was built and published, and where it lies
//   working-state.ts  which one is next           start-pages.ts  what the server's start brought
//   changes.ts        its items                   approvals.ts    their ticks
//   review.ts         whether it may go out
//   publication.ts    the job, in eight steps     site.ts         which files people get
//   bring-state.ts    what becomes the next one without a build
//   audits.ts         what its pages have to keep to
import { dirname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { ExactState, PublishedState } from '../../app/shared/console/review-actions.ts';
import { createSerialQueue } from '../../app/shared/serial-queue.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { inTransaction } from '../migrations.ts';
import { newId } from '../new-id.ts';
import { scheduleEvery } from '../schedule.ts';
import { type Approvals, openApprovals } from './approvals.ts';
import { createAudits, type StateAudits } from './audits.ts';
import { type BroughtState, bringState } from './bring-state.ts';
import { AREAS } from './changes.ts';
import { type FileWork, openFileThread } from './file-thread.ts';
import { openPublication, type Publication } from './publication.ts';
import { createReview, type Review } from './review.ts';
import { createSite, type Site } from './site.ts';
import { createStartPages } from './start-pages.ts';
import { openStates, type PageState, type States } from './states.ts';
import { createWorkingState, type WorkingState } from './working-state.ts';

/** In milliseconds: how often the server looks for a new build. */
const POLL_INTERVAL = 2000;

export interface Publishing {
  readonly site: Site;
  readonly states: States;
  readonly working: WorkingState;
  readonly approvals: Approvals;
  readonly publication: Publication;
  /** Judges the working state by what was found last. */
  review(): Review;
  /**
   * Reads all files anew, takes what is new, and publishes what may go by itself. Callers who ask meanwhile share the
   * next.
   */
  look(): Promise<void>;
  /** How many files were as the list says, for each state that was looked at. */
  readonly matching: ReadonlyMap<string, number>;
  /** What the pages of both states have to keep to, as far as that is known. */
  audit(): Promise<StateAudits>;
  /** Begins to publish a state, within the caller's transaction. Refuses what may not begin. */
  begin(exact: ExactState, request: string): void;
  /** Runs the publication, once its beginning is certain. */
  run(): void;
  published(exact: ExactState): PublishedState | undefined;
  /** Puts a state in place of what was built, until somebody builds anew. */
  bring(state: BroughtState): Promise<PageState>;
  /** Comes back once what a change lets happen by itself has happened, or after so long. */
  settled(milliseconds: number): Promise<void>;
  /** From now on, states that may go out by themselves do so without a reader. */
  watch(): void;
  close(): Promise<void>;
}

type Needs = Pick<Ground, 'database' | 'clock' | 'folder' | 'settings' | 'accounts' | 'operators' | 'disk'>;

export function openPublishing(ground: Needs, pages?: string, givenWork?: FileWork): Publishing {
  const { database, clock, operators } = ground;
  const thread = openFileThread();
  const work = givenWork ?? thread.work;
  const states = openStates(ground);
  const approvals = openApprovals(ground);
  const cleanUp = () => states.cleanUp(approvals.remembered());
  const publication = openPublication(ground, { states, work, disk: ground.disk, cleanUp });
  const working = createWorkingState(states, pages && join(dirname(pages), 'candidate'));
  const start = createStartPages(ground, pages, states, work);
  const review = createReview({ clock, states, approvals, publication, working, work });
  const inTurn = createSerialQueue();
  let closed = false;
  let nextLook: Promise<void> | undefined;
  const audits = createAudits(work);

  async function lookOnce(): Promise<void> {
    if (closed) return;
    // Without space for a copy, the pages are shown from where they were built.
    await start.take().catch(console.error);
    const workingState = working.now();
    const open = publication.open();
    if (open && !open.isRunning && !workingState.isBuilding && open.state !== workingState.state?.id)
      publication.giveUp('Der Arbeitsstand wurde inzwischen neu gebaut.');
    if (workingState.state && !open?.isRunning) approvals.begin(workingState.state.id);
    await review.check(workingState);
    if (!closed) publishAutomatically();
  }

  /** A publication that failed isn't tried again by itself. */
  function publishAutomatically(): void {
    const { state, isReady, isAutomatic, areas } = review.now();
    const owner = areas.find(({ items }) => items.length > 0)?.automaticBy;
    if (!state || !isReady || !isAutomatic || !owner || publication.progress()?.id === state.id) return;
    const request = newId();
    inTransaction(database, () => {
      operators.log.write({
        request,
        actor: owner,
        action: 'release-publish',
        policy: operators.roles.revision(),
        outcome: 'unknown',
        target: { kind: 'page-state', id: state.id },
      });
      publishing.begin(state, request);
    });
    publishing.run();
  }

  let seenBuild: string | undefined;
  const watching = scheduleEvery(
    async () => {
      if (!start.isTaken) return inTurn(start.take);
      const now = working.seen();
      const isWanted = AREAS.some(({ id }) => approvals.automaticBy(id) !== undefined);
      // A state that is built during a publication has its turn after it.
      if (now === seenBuild || !isWanted || publication.open()?.isRunning) return;
      seenBuild = now;
      await publishing.look();
    },
    () => POLL_INTERVAL,
  );

  const publishing: Publishing = {
    site: createSite(states, start),
    states,
    working,
    approvals,
    publication,
    review: review.now,
    look() {
      nextLook ??= inTurn(() => {
        nextLook = undefined;
        return lookOnce();
      });
      return nextLook;
    },
    matching: review.matching,
    audit() {
      const { state, from, isBuilding } = working.now();
      const served = states.served();
      return audits.of({
        served: served && { ...served, folder: states.folderOf(served.id) },
        working: state && !isBuilding ? { ...state, folder: from } : undefined,
        // The files of a publication come first.
        isBusy: publication.open()?.isRunning === true,
      });
    },
    begin({ id, digest }, request) {
      const open = publication.open();
      if (open?.isRunning) throw Refused.of('Der freigegebene Wechsel läuft bereits.', 409);
      if (open) throw Refused.of('Setze zuerst den unterbrochenen Wechsel fort.', 403);
      const { state, isReady } = review.now();
      if (state?.id !== id || state.digest !== digest)
        throw Refused.of('Inzwischen gibt es einen neueren Arbeitsstand.', 403);
      if (!isReady) throw Refused.of('Dieser Arbeitsstand ist noch nicht freigegeben und geprüft.', 403);
      publication.begin(state, request);
    },
    run: () => publication.run(working.now().from),
    published({ id, digest }) {
      const state = states.find(id);
      return state?.published && state.digest === digest ? { id, digest, version: state.published.version } : undefined;
    },
    bring: (state) => inTurn(() => bringState({ ...ground, states, working, publication, work }, state)),
    async settled(milliseconds) {
      const timer = new AbortController();
      const late = pause(milliseconds, undefined, { signal: timer.signal, ref: false }).catch(() => {});
      // The progress tells what went wrong, and so does the next look.
      const done = publishing.look().then(publication.ended).catch(console.error);
      await Promise.race([done, late]);
      timer.abort();
    },
    watch() {
      if (pages !== undefined) watching.begin();
    },
    async close() {
      closed = true;
      watching.close();
      publication.close();
      await thread.close();
    },
  };
  return publishing;
}
