// A small diary of starts, updates and ends, for a person who looks for the cause of a failure.
// It holds names of events and nothing of its user.
import { join } from 'node:path';
import { appendLine } from '../../../platform/files/rolling-log.ts';

const LIMIT = 65_536;

/** Never fails: whatever goes wrong here, the app goes on. */
export type LogEvent = (event: string) => void;

export function createLifecycleLog(directory: string, version: string): LogEvent {
  const opened = performance.now();
  return (event) => {
    const elapsedMs = Math.round(performance.now() - opened);
    try {
      const line = JSON.stringify({ at: new Date().toISOString(), version, elapsedMs, event });
      appendLine(join(directory, 'update-lifecycle.jsonl'), line, LIMIT);
    } catch {
      // The event is lost.
    }
  };
}
