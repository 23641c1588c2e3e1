// The statistics of the person at this page.
import { request } from '../ground/bridge.ts';
import { appState } from '../ground/state.ts';
import { createUsageStatistics } from './usage-statistics.ts';

export const usage = createUsageStatistics({
  state: appState,
  save: (write) => request('set-preference', write),
  send: (record) => request('usage', record),
  now: Date.now,
});
