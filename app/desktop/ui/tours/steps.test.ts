import assert from 'node:assert/strict';
import { test } from 'node:test';
import { someState } from '../../../../tests/page.ts';
import type { AppState } from '../../../shared/app-state.ts';
import {
  confirmedFeatures,
  countOf,
  FIRST_STEPS,
  type FirstSteps,
  firstStepsIn,
  welcomePages,
  withGuestSteps,
  withPendingStep,
} from '../../../shared/tours/first-steps.ts';
import { createOwnSteps } from './own-steps.ts';

test('whatever is stored, it reads as features that exist', () => {
  for (const [stored, left, all, pages] of [
    ['[1]', [], 0, []],
    ['no json', [], 0, []],
    ['{"completedSteps":{"left":[5,-1,2.5,"1",2,2,0]},"registrationSteps":[3,9]}', [0, 2], 2, [3]],
    ['{"completedSteps":{"left":[1]},"completedAreas":["left"]}', [0, 1, 2, 3, 4], 5, []],
    ['{"complete":true,"completedSteps":7}', [0, 1, 2, 3, 4], 20, []],
  ] as const) {
    const steps = firstStepsIn(stored);
    const confirmed = confirmedFeatures(steps);
    assert.deepEqual([confirmed.left, countOf(confirmed), welcomePages(steps)], [left, all, pages], stored);
  }
});

test('a guest’s steps join those of the account', () => {
  const ownSteps: FirstSteps = {
    completedSteps: { left: [0, 1] },
    learningPending: { workspace: ['left:1'] },
    learningConfirmed: { workspace: ['left:0'] },
  };
  const guest: FirstSteps = {
    completedSteps: { left: [0, 2, 3, 4] },
    registrationSteps: [0],
    learningPending: { workspace: ['left:0', 'left:1', 'left:2'], onboarding: ['welcome-guest'] },
  };
  const joined = withGuestSteps(ownSteps, guest);
  assert.deepEqual(joined.learningPending, { workspace: ['left:1', 'left:2'], onboarding: ['welcome-guest'] });
  assert.deepEqual([joined.completedAreas, joined.complete, joined.registrationSteps], [['left'], false, [0]]);
});

test('steps are written in turn, and sent until the server has each of them', async () => {
  const sentRequests: string[] = [];
  const file: Record<string, string> = {};
  let refuses = '';
  let online = true;
  const steps = createOwnSteps({
    async save({ profile, value }) {
      await new Promise((done) => setTimeout(done));
      if (profile === refuses) return { ok: false };
      file[profile] = value;
      return { ok: true };
    },
    async ask(action, fields) {
      if (!online) throw new Error('offline');
      sentRequests.push([action, ...Object.values(fields)].join(' '));
      return { learning: {}, saved: true } as never;
    },
  });
  const state = (profileKey: string, id?: string): AppState =>
    someState({
      profileKey,
      account: (id ? { id } : null) as AppState['account'],
      rendererPrefs: file[profileKey] ? { [FIRST_STEPS]: file[profileKey] } : {},
    });
  const learn = (step: string) => steps.write((now) => withPendingStep(now, { program: 'workspace', step }));

  steps.take(state('guest'));
  const both = [learn('left:0'), learn('left:1')];
  steps.take(state('guest'));
  assert.deepEqual(await Promise.all(both), [true, true]);
  assert.deepEqual(firstStepsIn(file.guest).learningPending, { workspace: ['left:0', 'left:1'] });
  await steps.deliver();
  assert.deepEqual(sentRequests, [], 'nobody is signed in');

  file.mira = file.guest ?? '';
  online = false;
  steps.take(state('mira', 'mira'));
  await steps.deliver();
  online = true;
  await steps.deliver();
  assert.deepEqual(sentRequests, [
    'learning-status',
    'learning-complete workspace left:0',
    'learning-complete workspace left:1',
  ]);
  assert.deepEqual(steps.read().learningConfirmed, { workspace: ['left:0', 'left:1'] });
  await learn('left:0');
  assert.deepEqual(steps.read().learningPending, {}, 'what has arrived is never sent again');

  refuses = 'mira';
  assert.equal(await learn('left:2'), false);
  assert.deepEqual(steps.read().learningPending, {});
  const late = learn('left:3');
  steps.take(state('guest'));
  assert.equal(await late, false, 'somebody else is here');
});
