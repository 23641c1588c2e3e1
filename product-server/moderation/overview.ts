// How the server is doing: what the monitor measured, and never anything made up.
import type { ModerationActions } from '../../app/shared/moderation/moderation-actions.ts';
import type { Ground } from '../endpoint.ts';
import { seconds } from '../seconds.ts';

export function createOverview({
  disk,
  clock,
  connections,
  monitor,
}: Ground): () => Promise<ModerationActions['moderation-overview']['out']> {
  return async () => {
    const space = await disk();
    const serverTime = seconds(clock.now());
    const { checkedAt, services, staleAfterSeconds } = monitor.now();
    const isOld = checkedAt === undefined || serverTime - checkedAt > staleAfterSeconds;
    const serviceEntries = Object.entries(services).map(([key, { label, reachable, ms }]) => [
      key,
      { label, reachable: isOld ? null : reachable, ms: isOld ? null : ms },
    ]);
    return {
      ...(checkedAt !== undefined && { checkedAt }),
      services: Object.fromEntries(serviceEntries),
      serverTime,
      apps: connections.apps.now(),
      phpVersion: `Node.js ${process.versions.node}`,
      requestMemoryBytes: process.memoryUsage.rss(),
      hostFreeBytes: space?.free ?? null,
    };
  };
}
