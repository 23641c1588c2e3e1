// How the service runs: one record for all of it, which owners change in the console. Each subject adds its keys here.
import { object } from 'valibot';
import { whole } from '../shapes.ts';
import type { Settings } from './settings.ts';

const SHAPE = object({
  /** The console's own pace, in milliseconds. */
  pollMs: whole(3000, 60_000),
  requestTimeoutMs: whole(5000, 30_000),
});

export const operatingOf = (settings: Settings) =>
  settings.of('operating', SHAPE, { pollMs: 5000, requestTimeoutMs: 15_000 });
