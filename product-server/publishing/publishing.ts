// Publishing the web pages: what the next state changes, what the owner approved of it, and when it goes to everybody.
//   states.ts         what was built and published, and where it lies
//   working-state.ts  which one is next           start-pages.ts  what the server's start brought
//   changes.ts        its items                   approvals.ts    their ticks
//   publication.ts    the job, in eight steps     site.ts         which files people get
//   bring-state.ts    what becomes the next one without a build
//   audits.ts         what its pages have to keep to
import { dirname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';
import type { ExactState, Published } from '../../app/shared/console/review-actions.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { newId } from '../new-id.ts';
import { allOrNone } from '../tables.ts';
import { type Approvals, openApprovals } from './approvals.ts';
import { createAudits, type StateAudits } from './audits.ts';
import { type BroughtState, bringState } from './bring-state.ts';
import { AREAS, type AreaId, areaOf, type Change, changesOf } from './changes.ts';
import { type FileWork, openFileThread } from './file-thread.ts';
import { openPublication, type Publication } from './publication.ts';
import { createSite, type Site } from './site.ts';
import { createStartPages } from './start-pages.ts';
import { openStates, type PageState, type States } from './states.ts';
import { createWorkingState, type Working, type WorkingState } from './working-state.ts';

/** In milliseconds: how often it looks for a new build, and how long a newer time alone is no news. */
const PACE = 2000;
const NEWS = 60_000;

export interface ReviewedArea {
  readonly id: AreaId;
  readonly items: readonly Change[];
  readonly isApproved: boolean;
  /** What is wrong with its files. */
  readonly faults: readonly string[];
  /** The owner for whom it ticks itself. */
  readonly automaticBy: string | undefined;
}

export interface Review extends Working {
  readonly served: PageState | undefined;
  readonly areas: readonly ReviewedArea[];
  readonly isPublished: boolean;
  readonly isReady: boolean;
  /** Each area that changed ticks itself. */
  readonly isAutomatic: boolean;
  /** The last comparison of what people see with its list. */
  readonly base:
    | { readonly state: string; readonly checkedAt: number; readonly files: number; readonly wrong: readonly string[] }
    | undefined;
}

export interface Publishing {
  readonly site: Site;
  readonly states: States;
  readonly working: WorkingState;
  readonly approvals: Approvals;
  readonly publication: Publication;
  /** By what was found last. */
  review(): Review;
  /** Reads all files anew, takes what is new, and publishes what may go by itself. Who asks meanwhile shares the next. */
  look(): Promise<void>;
  /** How many of its files were as its list says, for each state that was looked at. */
  readonly matching: ReadonlyMap<string, number>;
  /** What the pages of both states have to keep to, as far as that is known. */
  audit(): Promise<StateAudits>;
  /** Within the transaction of whoever asks. What may not begin is refused. */
  begin(exact: ExactState, request: string): void;
  /** Once that is certain. */
  run(): void;
  published(exact: ExactState): Published | undefined;
  /** In place of what was built, until somebody builds anew. */
  bring(state: BroughtState): Promise<PageState>;
  /** What a change lets happen by itself has happened, or goes on. */
  settled(milliseconds: number): Promise<void>;
  /** From now on, what may go by itself needs no reader. */
  watch(): void;
  close(): Promise<void>;
}

type Needs = Pick<Ground, 'database' | 'clock' | 'folder' | 'settings' | 'accounts' | 'operators' | 'disk'>;

interface Checked {
  readonly state: string;
  readonly faults: ReadonlyMap<AreaId, readonly string[]>;
  readonly base: Review['base'];
}

export function openPublishing(ground: Needs, pages?: string, given?: FileWork): Publishing {
  const { database, clock, operators } = ground;
  const thread = openFileThread();
  const work = given ?? thread.work;
  const states = openStates(ground);
  const approvals = openApprovals(ground);
  const tidy = () => states.tidy(approvals.remembered());
  const publication = openPublication(ground, { states, work, disk: ground.disk, tidy });
  const working = createWorkingState(states, pages && join(dirname(pages), 'candidate'));
  const start = createStartPages(ground, pages, states, work);
  let checked: Checked | undefined;
  let compared: { state: PageState; served: PageState | undefined; changes: readonly Change[] } | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let turn: Promise<unknown> = Promise.resolve();
  let closed = false;
  let next: Promise<void> | undefined;
  const matching = new Map<string, number>();
  const audits = createAudits(work);

  async function check({ state, from, isBuilding }: Working): Promise<void> {
    // The job reads them itself.
    if (publication.open()?.isRunning || !state) return;
    const served = states.served();
    const faults = new Map<AreaId, string[]>();
    const add = (file: string, fault: string) => {
      const area = areaOf(file);
      faults.set(area, [...(faults.get(area) ?? []), fault]);
    };
    if (!isBuilding && state.id !== served?.id) {
      const { wrong, unfound } = await work({ kind: 'check', folder: from, files: state.files });
      matching.set(state.id, Object.keys(state.files).length - wrong.length);
      for (const file of wrong) add(file, `${file} fehlt oder ist anders als in der Liste des Arbeitsstands.`);
      for (const { file, loads } of unfound) {
        const why = state.files[loads]
          ? 'Eine solche Datei schickt der Server nicht.'
          : 'Die Datei fehlt im Arbeitsstand.';
        add(file, `${file} lädt ${loads}. ${why}`);
      }
    }
    const found = served && (await work({ kind: 'check', folder: states.folderOf(served.id), files: served.files }));
    const files = Object.keys(served?.files ?? {}).length;
    const base = found && { state: served.id, checkedAt: clock.now(), files, wrong: found.wrong };
    // The page draws everything anew when anything changes.
    const before = checked?.base;
    const isNews =
      !base ||
      !before ||
      base.checkedAt - before.checkedAt >= NEWS ||
      !isDeepStrictEqual({ ...before, checkedAt: base.checkedAt }, base);
    checked = { state: state.id, faults, base: isNews ? base : before };
  }

  /** Asked for several times with each read, and the same until one of them is another. */
  function changesTo(state: PageState, served: PageState | undefined): readonly Change[] {
    if (compared?.state !== state || compared.served !== served)
      compared = { state, served, changes: changesOf(served, state) };
    return compared.changes;
  }

  function review(): Review {
    const found = working.now();
    const { state, isBuilding } = found;
    const served = states.served();
    const isPublished = state !== undefined && state.id === served?.id;
    const changes = state && !isPublished ? changesTo(state, served) : [];
    const areas = AREAS.map(({ id }): ReviewedArea => {
      const items = changes.filter(({ area }) => area === id);
      const faults = checked?.state === state?.id ? (checked?.faults.get(id) ?? []) : ['Die Prüfung läuft noch.'];
      const isApproved = items.length > 0 && items.every(approvals.isApproved);
      return { id, items, isApproved, faults: isPublished ? [] : faults, automaticBy: approvals.automaticBy(id) };
    });
    const changed = areas.filter(({ items }) => items.length > 0);
    const isWhole = areas.every(({ faults }) => faults.length === 0) && changed.every(({ isApproved }) => isApproved);
    return {
      ...found,
      served,
      areas,
      isPublished,
      isReady: changed.length > 0 && isWhole && !isBuilding && !publication.open(),
      // What nobody built, such as an earlier state, somebody looks at first.
      isAutomatic:
        state?.origin === 'build' &&
        changed.length > 0 &&
        changed.every(({ automaticBy }) => automaticBy !== undefined),
      base: checked?.base,
    };
  }

  function inTurn<T>(run: () => Promise<T>): Promise<T> {
    const mine = turn.then(run);
    turn = mine.catch(() => {});
    return mine;
  }

  async function lookOnce(): Promise<void> {
    if (closed) return;
    // Without space for a copy, they are shown from where they were built.
    await start.take().catch(console.error);
    const found = working.now();
    const open = publication.open();
    if (open && !open.isRunning && !found.isBuilding && open.state !== found.state?.id)
      publication.giveUp('Der Arbeitsstand wurde inzwischen neu gebaut.');
    if (found.state && !open?.isRunning) approvals.begin(found.state.id);
    await check(found);
    if (!closed) publishAutomatically();
  }

  /** What failed isn't tried again by itself. */
  function publishAutomatically(): void {
    const { state, isReady, isAutomatic, areas } = review();
    const owner = areas.find(({ items }) => items.length > 0)?.automaticBy;
    if (!state || !isReady || !isAutomatic || !owner || publication.progress()?.id === state.id) return;
    const request = newId();
    allOrNone(database, () => {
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

  const publishing: Publishing = {
    site: createSite(states, start),
    states,
    working,
    approvals,
    publication,
    review,
    look() {
      next ??= inTurn(() => {
        next = undefined;
        return lookOnce();
      });
      return next;
    },
    matching,
    audit() {
      const { state, from, isBuilding } = working.now();
      const served = states.served();
      return audits.of({
        served: served && { ...served, folder: states.folderOf(served.id) },
        working: state && !isBuilding ? { ...state, folder: from } : undefined,
        // Its files come first.
        isBusy: publication.open()?.isRunning === true,
      });
    },
    begin({ id, digest }, request) {
      const open = publication.open();
      if (open?.isRunning) throw Refused.of('Der freigegebene Wechsel läuft bereits.', 409);
      if (open) throw Refused.of('Setze zuerst den unterbrochenen Wechsel fort.', 403);
      const { state, isReady } = review();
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
      const patience = new AbortController();
      const late = pause(milliseconds, undefined, { signal: patience.signal, ref: false }).catch(() => {});
      // What went wrong is told by the progress, and by the next look.
      const done = publishing.look().then(publication.ended).catch(console.error);
      await Promise.race([done, late]);
      patience.abort();
    },
    watch() {
      let seen: string | undefined;
      async function glance(): Promise<void> {
        if (!start.isTaken) return inTurn(start.take);
        const now = working.seen();
        const isWanted = AREAS.some(({ id }) => approvals.automaticBy(id) !== undefined);
        // What is built during a publication has its turn after it.
        if (now === seen || !isWanted || publication.open()?.isRunning) return;
        seen = now;
        await publishing.look();
      }
      const again = () =>
        void glance()
          .catch(console.error)
          .finally(() => {
            if (!closed) timer = setTimeout(again, PACE).unref();
          });
      if (pages !== undefined) again();
    },
    async close() {
      closed = true;
      clearTimeout(timer);
      publication.close();
      await thread.close();
    },
  };
  return publishing;
}
