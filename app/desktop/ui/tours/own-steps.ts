// The first steps of the person who is here: written one after the other, and told to the server until it has them all.
import type { AppState } from '../../../shared/app-state.ts';
import type { LevelActions } from '../../../shared/levels/level-actions.ts';
import { createSerialQueue } from '../../../shared/serial-queue.ts';
import {
  arrived,
  FIRST_STEPS,
  type FirstSteps,
  firstStepsIn,
  nextToSend,
  withoutArrived,
} from '../../../shared/tours/first-steps.ts';

/** How many steps are sent in one go; the rest waits for the next occasion. */
const MOST = 100;

export interface StepsParts {
  save(write: {
    readonly profile: string;
    readonly key: string;
    readonly value: string;
  }): Promise<{ readonly ok: boolean }>;
  ask<Name extends 'learning-status' | 'learning-complete'>(
    action: Name,
    fields: LevelActions[Name]['in'],
  ): Promise<LevelActions[Name]['out']>;
}

export interface OwnSteps {
  /** The settings profile that they belong to. */
  readonly owner: string;
  /** Told after each write. */
  wrote: (ok: boolean) => void;
  take(state: AppState): void;
  read(): FirstSteps;
  /** False when it could not be stored, or belongs to somebody who has left. */
  write(change: FirstSteps | ((now: FirstSteps) => FirstSteps)): Promise<boolean>;
  deliver(): Promise<void>;
}

export function createOwnSteps({ save, ask }: StepsParts): OwnSteps {
  let owner = '';
  let account: string | undefined;
  /** The steps as they were stored last, which may be ahead of the last push. */
  let steps: FirstSteps = {};
  let text: string | undefined;
  let writing = 0;
  const inTurn = createSerialQueue();
  let delivering = false;
  /** The profile for which the server has answered. */
  let greeted = '';

  async function store(by: string, change: FirstSteps | ((now: FirstSteps) => FirstSteps)): Promise<boolean> {
    if (by !== owner) return false;
    const next = withoutArrived({ ...steps, ...(typeof change === 'function' ? change(steps) : change) });
    const value = JSON.stringify(next);
    const { ok } = await save({ profile: by, key: FIRST_STEPS, value }).catch(() => ({ ok: false }));
    if (by !== owner) return ok;
    if (ok) [steps, text] = [next, value];
    ownSteps.wrote(ok);
    return ok;
  }

  const ownSteps: OwnSteps = {
    get owner() {
      return owner;
    },
    wrote: () => {},
    take(state) {
      const changed = state.profileKey !== owner;
      owner = state.profileKey;
      account = state.account?.id;
      const stored = state.rendererPrefs[FIRST_STEPS];
      // What is being written is newer than any push.
      if (changed || (!writing && stored !== text)) [steps, text] = [firstStepsIn(stored), stored];
      void ownSteps.deliver();
    },
    read: () => steps,
    write(change) {
      const by = owner;
      writing++;
      return inTurn(() => store(by, change).finally(() => writing--));
    },
    async deliver() {
      const [by, member] = [owner, account];
      if (!member || delivering) return;
      const hasAccountChanged = () => by !== owner || member !== account;
      delivering = true;
      try {
        if (greeted !== by) {
          const { learning } = await ask('learning-status', {});
          if (!learning || hasAccountChanged()) return;
          greeted = by;
        }
        for (let sent = 0; sent < MOST; sent++) {
          const step = nextToSend(steps);
          if (!step) return;
          const { saved } = await ask('learning-complete', step);
          if (!saved || hasAccountChanged() || !(await ownSteps.write((now) => arrived(now, step)))) return;
        }
      } catch {
        // The step is sent again at the next occasion.
      } finally {
        delivering = false;
      }
    },
  };
  return ownSteps;
}
