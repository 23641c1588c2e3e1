// Whether the working state may go out: what it changes, what is ticked of it, and whether its files are whole.
import { isDeepStrictEqual } from 'node:util';
import type { Ground } from '../endpoint.ts';
import type { Approvals } from './approvals.ts';
import { AREAS, type AreaId, areaOf, type Change, changesOf } from './changes.ts';
import type { FileWork } from './file-thread.ts';
import type { Publication } from './publication.ts';
import type { PageState, States } from './states.ts';
import type { Working, WorkingState } from './working-state.ts';

/** In milliseconds: for how long a newer time alone is no news. */
const NEWS = 60_000;

export interface ReviewedArea {
  readonly id: AreaId;
  readonly items: readonly Change[];
  readonly isApproved: boolean;
  /** What is wrong with the area's files. */
  readonly faults: readonly string[];
  /** The owner for whom the area ticks itself. */
  readonly automaticBy: string | undefined;
}

export interface Review extends Working {
  readonly served: PageState | undefined;
  readonly areas: readonly ReviewedArea[];
  readonly isPublished: boolean;
  readonly isReady: boolean;
  /** Whether each area that changed ticks itself. */
  readonly isAutomatic: boolean;
  /** The last comparison of what people see with its list. */
  readonly base:
    | { readonly state: string; readonly checkedAt: number; readonly files: number; readonly wrong: readonly string[] }
    | undefined;
}

interface Checked {
  readonly state: string;
  readonly faults: ReadonlyMap<AreaId, readonly string[]>;
  readonly base: Review['base'];
}

interface Parts extends Pick<Ground, 'clock'> {
  readonly states: States;
  readonly approvals: Approvals;
  readonly publication: Publication;
  readonly working: WorkingState;
  readonly work: FileWork;
}

export function createReview({ clock, states, approvals, publication, working, work }: Parts): {
  /** Judges the working state by what was found last. */
  now(): Review;
  /** Reads all files anew, those that people see as well. */
  check(working: Working): Promise<void>;
  /** How many files were as the list says, for each state that was looked at. */
  readonly matching: ReadonlyMap<string, number>;
} {
  const matching = new Map<string, number>();
  let checked: Checked | undefined;
  let compared: { state: PageState; served: PageState | undefined; changes: readonly Change[] } | undefined;

  /** Tells what is wrong with a state's files, by area. */
  async function faultsOf(state: PageState, from: string): Promise<Checked['faults']> {
    const { wrong, unfound } = await work({ kind: 'check', folder: from, files: state.files });
    matching.set(state.id, Object.keys(state.files).length - wrong.length);
    const faults = new Map<AreaId, string[]>();
    const add = (file: string, fault: string) => {
      const area = areaOf(file);
      faults.set(area, [...(faults.get(area) ?? []), fault]);
    };
    for (const file of wrong) add(file, `${file} fehlt oder ist anders als in der Liste des Arbeitsstands.`);
    for (const { file, loads } of unfound) {
      const why = state.files[loads]
        ? 'Eine solche Datei schickt der Server nicht.'
        : 'Die Datei fehlt im Arbeitsstand.';
      add(file, `${file} lädt ${loads}. ${why}`);
    }
    return faults;
  }

  async function compareBase(): Promise<Review['base']> {
    const served = states.served();
    if (!served) return undefined;
    const { wrong } = await work({ kind: 'check', folder: states.folderOf(served.id), files: served.files });
    const base = { state: served.id, checkedAt: clock.now(), files: Object.keys(served.files).length, wrong };
    // A base that only has a newer time is no news: the page draws everything anew when anything changes.
    const before = checked?.base;
    const isSame = before && isDeepStrictEqual({ ...before, checkedAt: base.checkedAt }, base);
    return isSame && base.checkedAt - before.checkedAt < NEWS ? before : base;
  }

  async function check({ state, from, isBuilding }: Working): Promise<void> {
    // A publication reads the files itself.
    if (publication.open()?.isRunning || !state) return;
    const isNext = !isBuilding && state.id !== states.served()?.id;
    const faults = isNext ? await faultsOf(state, from) : new Map();
    checked = { state: state.id, faults, base: await compareBase() };
  }

  /** The changes are asked for several times with each read, and stay the same as long as both states do. */
  function changesTo(state: PageState, served: PageState | undefined): readonly Change[] {
    if (compared?.state !== state || compared.served !== served)
      compared = { state, served, changes: changesOf(served, state) };
    return compared.changes;
  }

  function currentReview(): Review {
    const workingNow = working.now();
    const { state, isBuilding } = workingNow;
    const served = states.served();
    const isPublished = state !== undefined && state.id === served?.id;
    const changes = state && !isPublished ? changesTo(state, served) : [];
    const areas = AREAS.map(({ id }): ReviewedArea => {
      const items = changes.filter(({ area }) => area === id);
      const faults = checked?.state === state?.id ? (checked?.faults.get(id) ?? []) : ['Die Prüfung läuft noch.'];
      const isApproved = items.length > 0 && items.every(approvals.isApproved);
      return { id, items, isApproved, faults: isPublished ? [] : faults, automaticBy: approvals.automaticBy(id) };
    });
    const changedAreas = areas.filter(({ items }) => items.length > 0);
    const isWhole =
      areas.every(({ faults }) => faults.length === 0) && changedAreas.every(({ isApproved }) => isApproved);
    return {
      ...workingNow,
      served,
      areas,
      isPublished,
      isReady: changedAreas.length > 0 && isWhole && !isBuilding && !publication.open(),
      // Somebody looks first at a state that nobody built, such as an earlier one.
      isAutomatic:
        state?.origin === 'build' &&
        changedAreas.length > 0 &&
        changedAreas.every(({ automaticBy }) => automaticBy !== undefined),
      base: checked?.base,
    };
  }

  return { now: currentReview, check, matching };
}
