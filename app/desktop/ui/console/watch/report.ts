// An overview's answer, as its pages read it.
import { dashboardStatus, incidents } from '../../../../shared/console/service-health.ts';
import type { ServerTime } from '../../../../shared/console/shell-actions.ts';
import type { Overview } from '../../../../shared/console/watch-actions.ts';

export type Report = Overview & ServerTime;

/** The health of the whole service, and its findings. */
export const standingOf = (report: Report) => ({ ...dashboardStatus(report), incidents: incidents(report) });

export const mediaOf = ({ media }: Report): number => media.reduce((sum, { bytes }) => sum + Number(bytes), 0);
