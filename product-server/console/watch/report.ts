// What the overview says of the service: measured, and never more than that.

import { COUNTS } from '../../../app/shared/console/live-model.ts';
import { dashboardStatus } from '../../../app/shared/console/service-health.ts';
import type { PageHealth } from '../../../app/shared/console/shell-actions.ts';
import type { ModerationSummary, ModeratorOverview, Overview } from '../../../app/shared/console/watch-actions.ts';
import type { Ground } from '../../endpoint.ts';
import { createReportCards } from '../../moderation/report-cards.ts';
import { scopeOf } from '../../moderation/scope.ts';
import { operatingOf } from '../../operating.ts';
import { seconds } from '../../seconds.ts';
import type { Operator } from '../operators.ts';
import { createFigures } from './figures.ts';
import { findingsOf } from './findings.ts';
import { inventoryOf } from './inventory.ts';

export interface Report {
  of(operator: Operator, anew: boolean): Promise<Overview | ModeratorOverview>;
  health(operator: Pick<Operator, 'rights'>): Promise<PageHealth>;
}

export function createReport(ground: Ground): Report {
  const { clock, disk, settings, connections, monitor, unexpected, published, codingAgent, feedback } = ground;
  const figures = createFigures(ground);
  const reports = createReportCards(ground);
  const operating = operatingOf(settings);

  const findings = (free: number | undefined) => findingsOf(monitor.now(), free, clock.now() / 1000);

  /** Counts what waits, as far as its reader may see it. */
  async function waitingFor(operator: Operator): Promise<ModerationSummary> {
    const { effective } = operator.rights;
    const hidden = { available: false, reason: 'permission' } as const;
    return {
      reportedContent: effective['admin-content-reports']
        ? { available: true, ...(await reports.count(scopeOf(operator))) }
        : hidden,
      feedback: effective['admin-tickets'] ? { available: true, ...(await feedback.desk.waiting()) } : hidden,
    };
  }

  return {
    async of(operator, anew) {
      const [{ counts, databaseMs, ...sizes }, space] = await Promise.all([figures(anew), disk()]);
      const { pollMs, requestTimeoutMs } = operating.now().values;
      const { services, ...measured } = monitor.now();
      const common = {
        monitor: { pollMs, requestTimeoutMs, ...measured },
        services,
        moderationSummary: await waitingFor(operator),
        databaseMs,
      };
      if (operator.rights.role === 'moderator') {
        const named = Object.entries(counts).map(([key, count]) => [COUNTS[key] ?? key, count]);
        return { ...common, counts: Object.fromEntries(named) };
      }
      return {
        ...common,
        ...sizes,
        counts,
        incidentDetails: findings(space?.percent),
        // The server doesn't repair itself.
        recovery: 'Automatische Entstörung ausgeschaltet',
        apps: connections.apps.parts(),
        requestMemoryBytes: process.memoryUsage.rss(),
        hostFreeBytes: space?.free ?? null,
        phpVersion: `Node.js ${process.versions.node}`,
        history: monitor.history(),
        inventory: { items: inventoryOf(published?.()) },
        phpErrors: unexpected.told(),
        ...(operator.rights.role === 'owner' && codingAgent.hasReported && { projectStatus: codingAgent.status() }),
      };
    },
    async health({ rights }) {
      // Moderators see no services on that page, and can't mend any.
      if (rights.role === 'moderator') return { health: 'ok', checkedAt: seconds(clock.now()) };
      const [{ databaseMs }, space] = await Promise.all([figures(), disk()]);
      const now = clock.now() / 1000;
      const { services, ...measured } = monitor.now();
      const told = { services, monitor: measured, databaseMs, serverTime: now };
      const { health, text } = dashboardStatus({ ...told, incidentDetails: findings(space?.percent) }, now);
      return { health, checkedAt: seconds(clock.now()), message: text };
    },
  };
}
