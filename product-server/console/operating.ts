// How the service runs: one record for all of it, which owners change in the console. Each subject adds its keys here.
import { object } from 'valibot';
import { DISPLAY_BOUNDS, displaySettings } from '../../app/shared/console/display-settings.ts';
import { whole } from '../shapes.ts';
import type { Settings } from './settings.ts';

const { pollMs, requestTimeoutMs } = DISPLAY_BOUNDS;

const SHAPE = object({
  // The console's own pace.
  pollMs: whole(pollMs.least, pollMs.most),
  requestTimeoutMs: whole(requestTimeoutMs.least, requestTimeoutMs.most),
});

export const operatingOf = (settings: Settings) => settings.of('operating', SHAPE, { ...displaySettings() });
