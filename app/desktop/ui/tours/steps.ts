// The first steps of the person at this window.
import { request } from '../ground/bridge.ts';
import { askLevels } from '../levels/ask-levels.ts';
import { createOwnSteps } from './own-steps.ts';

export const ownSteps = createOwnSteps({ save: (write) => request('set-preference', write), ask: askLevels });
