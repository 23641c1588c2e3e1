// Which reports are listed. That outlives a visit of another page.
import type { ReportsActions } from '../../../../shared/console/reports-actions.ts';
import { cursors } from '../blocks/pager.ts';

type Wanted = ReportsActions['admin-content-reports']['in'];

const WAITING = { status: 'active', category: 'all' } as const;

export const wanted: { status: Wanted['status']; category: Wanted['category'] } = { ...WAITING };
export const pages = cursors();

/** For anyone who comes from the figure that counts them. */
export function wantWaiting(): void {
  Object.assign(wanted, WAITING);
  pages.first();
}
