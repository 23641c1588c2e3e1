// Background work: what the server does without being asked, as long as it runs. Each module of the ground with such
// work gets a line here; what belongs to one group of actions alone begins and closes with its endpoint.
import type { Fetch } from '../platform/network/client.ts';
import type { Ground } from './endpoint.ts';
import { stripStoredFiles } from './layers/strip-stored-files.ts';

export interface BackgroundWork {
  /** Works now, and again and again from then on. */
  begin(): void;
  /** Nothing begins any more. What must not break off has ended, too. */
  close(): unknown;
}

/** `fetch`: how it reaches its own hosts from outside. */
export function beginBackgroundWork(ground: Ground, fetch: Fetch): { close(): Promise<void> } {
  const {
    accounts,
    monitor,
    mirror,
    backups,
    publishing,
    codingAgent,
    sourceJobs,
    feedback,
    corrections,
    operatorMessages,
  } = ground;
  const all: readonly BackgroundWork[] = [
    { begin: () => monitor.begin(fetch), close: monitor.close },
    mirror,
    backups,
    { begin: publishing.watch, close: publishing.close },
    codingAgent,
    sourceJobs,
    feedback.schedule,
    corrections.schedule,
    operatorMessages.forgetting,
    accounts.forgetting,
    stripStoredFiles(ground),
  ];
  for (const work of all) work.begin();
  return {
    async close() {
      await Promise.all(all.map((work) => work.close()));
    },
  };
}
