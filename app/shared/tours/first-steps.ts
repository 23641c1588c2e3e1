// How far somebody has come in the tours, kept as one text with the settings profile. What they confirm waits there until
// the server knows of it: `learningPending` is on its way, `learningConfirmed` has arrived.
import { fieldsOf, isRecord, recordIn } from '../is-record.ts';

/** The preference that holds this text. */
export const FIRST_STEPS = 'tivora-walkthrough-v2';

export const AREAS = ['left', 'right', 'top', 'bottom'] as const;
export type AreaId = (typeof AREAS)[number];
/** How many features each area shows. */
export const FEATURES = 5;
export const ALL_FEATURES = AREAS.length * FEATURES;

/** The steps of the welcome, one for each of its pages. */
export const WELCOME_STEPS = ['welcome-guest', 'welcome-community', 'welcome-account', 'welcome-privacy'] as const;

type Steps = Readonly<Record<string, readonly string[]>>;
export type ConfirmedSteps = Readonly<Record<AreaId, readonly number[]>>;

/** The record as it is written. What is read may be anything: the functions below make sense of it. */
export interface FirstSteps {
  readonly dismissed?: boolean;
  readonly deferred?: boolean;
  readonly registrationSeen?: boolean;
  readonly registrationSteps?: readonly number[];
  readonly completedSteps?: Partial<ConfirmedSteps>;
  readonly completedAreas?: readonly AreaId[];
  readonly complete?: boolean;
  /** Where the tour goes on. */
  readonly position?: { readonly area: string; readonly feature: number | null };
  readonly learningPending?: Steps;
  readonly learningConfirmed?: Steps;
}

export const firstStepsIn = (text: string | undefined): FirstSteps => recordIn(text ?? '') ?? {};

const numbersIn = (value: unknown, below: number): number[] =>
  Array.isArray(value) ? [...Array(below).keys()].filter((number) => value.includes(number)) : [];

function confirmedIn(steps: FirstSteps, area: AreaId): readonly number[] {
  const { complete, completedAreas, completedSteps } = steps;
  const all = complete === true || (Array.isArray(completedAreas) && completedAreas.includes(area));
  if (all) return [...Array(FEATURES).keys()];
  return numbersIn(isRecord(completedSteps) ? completedSteps[area] : undefined, FEATURES);
}

export const confirmedFeatures = (steps: FirstSteps): ConfirmedSteps => ({
  left: confirmedIn(steps, 'left'),
  right: confirmedIn(steps, 'right'),
  top: confirmedIn(steps, 'top'),
  bottom: confirmedIn(steps, 'bottom'),
});

export const countOf = (confirmed: ConfirmedSteps): number =>
  AREAS.reduce((sum, area) => sum + confirmed[area].length, 0);

export const welcomePages = (steps: FirstSteps): readonly number[] =>
  numbersIn(steps.registrationSteps, WELCOME_STEPS.length);

/** The confirmed features as they are written: an area and the whole are complete with their last feature. */
export function asConfirmed(confirmed: ConfirmedSteps, before: FirstSteps): FirstSteps {
  return {
    completedSteps: confirmed,
    completedAreas: AREAS.filter((area) => confirmed[area].length === FEATURES),
    complete: before.complete === true || countOf(confirmed) === ALL_FEATURES,
  };
}

/** The lists of steps by program, whatever else stands there. */
const stepsIn = (value: unknown): Record<string, string[]> =>
  Object.fromEntries(
    Object.entries(fieldsOf(value)).flatMap(([program, list]) =>
      Array.isArray(list) ? [[program, list.filter((step) => typeof step === 'string')]] : [],
    ),
  );

function union(one: unknown, other: unknown): Steps {
  const joined = stepsIn(one);
  for (const [program, steps] of Object.entries(stepsIn(other))) {
    joined[program] = [...new Set([...(joined[program] ?? []), ...steps])];
  }
  return joined;
}

/** Goes before each write: a step waits once, and only until it has arrived. */
export function withoutArrived(steps: FirstSteps): FirstSteps {
  const arrived = stepsIn(steps.learningConfirmed);
  const waiting = Object.entries(stepsIn(steps.learningPending)).flatMap(([program, list]) => {
    const left = [...new Set(list)].filter((step) => !arrived[program]?.includes(step));
    return left.length ? [[program, left]] : [];
  });
  return { ...steps, learningPending: Object.fromEntries(waiting) };
}

export interface LearningStep {
  readonly program: string;
  readonly step: string;
}

/** Puts one step on its way. */
export const withPendingStep = (steps: FirstSteps, { program, step }: LearningStep): FirstSteps => ({
  learningPending: union(steps.learningPending, { [program]: [step] }),
});

export const arrived = (steps: FirstSteps, { program, step }: LearningStep): FirstSteps => ({
  learningConfirmed: union(steps.learningConfirmed, { [program]: [step] }),
});

export function nextToSend({ learningPending }: FirstSteps): LearningStep | undefined {
  for (const [program, [step]] of Object.entries(stepsIn(learningPending)))
    if (step !== undefined) return { program, step };
  return undefined;
}

/** A guest goes on with an account: what they confirmed is confirmed there, and earns its points. */
export function withGuestSteps(own: FirstSteps, guest: FirstSteps): FirstSteps {
  const [mine, theirs] = [confirmedFeatures(own), confirmedFeatures(guest)];
  const both = (area: AreaId) => numbersIn([...mine[area], ...theirs[area]], FEATURES);
  const joined = { left: both('left'), right: both('right'), top: both('top'), bottom: both('bottom') };
  return withoutArrived({
    ...own,
    ...asConfirmed(joined, own),
    registrationSteps: numbersIn([...welcomePages(own), ...welcomePages(guest)], WELCOME_STEPS.length),
    learningPending: union(own.learningPending, guest.learningPending),
  });
}
