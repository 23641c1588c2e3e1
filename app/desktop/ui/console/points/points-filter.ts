import type { XpOverview } from '../../../../shared/console/points-actions.ts';
import type { Page } from '../page.ts';

/** What the page asks for. */
export interface PointsFilter {
  search: string;
  offset: number;
  /** Whose bookings are shown; the reader's own when empty. */
  user: string;
  ledgerOffset: number;
}

/** An answer with the places in its lists: after a lost one, a button that is pressed again leads to the same page. */
export type Overview = XpOverview & Pick<PointsFilter, 'offset' | 'ledgerOffset'>;

export interface PointsControls {
  readonly page: Page;
  readonly filter: PointsFilter;
  change(next: Partial<PointsFilter>): unknown;
}
