// Which reports are listed. The choice outlives a visit of another page.
import type { ReportsActions } from '../../../../shared/console/reports-actions.ts';
import { cursors } from '../blocks/pager.ts';

type ReportQuery = ReportsActions['admin-content-reports']['in'];

const WAITING = { status: 'active', category: 'all' } as const;

export const reportFilter: { status: ReportQuery['status']; category: ReportQuery['category'] } = { ...WAITING };
export const pages = cursors();

/** Lists the reports that wait, for anyone who comes from the figure that counts them. */
export function listWaitingReports(): void {
  Object.assign(reportFilter, WAITING);
  pages.first();
}
