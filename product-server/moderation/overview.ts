// How the server is doing: measured, never made up.
import { access, statfs } from 'node:fs/promises';
import type { ModerationActions } from '../../app/shared/moderation/moderation-actions.ts';
import type { Text } from '../../app/shared/texts/sources.ts';
import type { Ground } from '../endpoint.ts';
import { seconds } from '../seconds.ts';
import { lately } from '../short-lived.ts';

const MINUTE = 60_000;

async function probe(label: Text, ask: () => Promise<unknown>) {
  const start = performance.now();
  const reachable = await ask().then(
    () => true,
    () => false,
  );
  return { label, reachable, ms: reachable ? Math.round(performance.now() - start) : null };
}

export function createOverview({
  search,
  folder,
  clock,
  connections,
}: Ground): () => Promise<ModerationActions['moderation-overview']['out']> {
  const probes = lately(clock, MINUTE, async () => ({
    checkedAt: seconds(clock.now()),
    services: {
      database: await probe('Datenbank', () => search('SELECT count(*) FROM accounts')),
      files: await probe('Dateien', () => access(folder)),
    },
  }));
  return async () => {
    const disk = await statfs(folder).catch(() => null);
    return {
      ...(await probes()),
      serverTime: seconds(clock.now()),
      apps: connections.apps.now(),
      phpVersion: `Node.js ${process.versions.node}`,
      requestMemoryBytes: process.memoryUsage.rss(),
      hostFreeBytes: disk && disk.bavail * disk.bsize,
    };
  };
}
