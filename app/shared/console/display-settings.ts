// The console's own pace, whoever names it: its status, a dashboard's answer, the operating settings.
import type { ConsoleDisplaySettings } from './shell-actions.ts';

export const DISPLAY_BOUNDS = {
  pollMs: { least: 3000, most: 60_000, usual: 5000 },
  requestTimeoutMs: { least: 5000, most: 30_000, usual: 15_000 },
} as const;

function bounded(value: unknown, { least, most, usual }: (typeof DISPLAY_BOUNDS)[keyof typeof DISPLAY_BOUNDS]): number {
  const wanted = value === undefined ? Number.NaN : Number(value);
  return Number.isFinite(wanted) ? Math.min(most, Math.max(least, Math.round(wanted))) : usual;
}

/** A missing setting has its usual value, not the one from before. */
export function displaySettings(value: unknown = {}): ConsoleDisplaySettings {
  const { pollMs, requestTimeoutMs } = (value ?? {}) as Readonly<Record<string, unknown>>;
  return {
    pollMs: bounded(pollMs, DISPLAY_BOUNDS.pollMs),
    requestTimeoutMs: bounded(requestTimeoutMs, DISPLAY_BOUNDS.requestTimeoutMs),
  };
}
