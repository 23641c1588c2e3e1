import type { XpOverview } from '../../../../shared/console/points-actions.ts';
import type { Page } from '../page.ts';

/** What is asked for, and how to ask for something else. */
export interface PointsFilter {
  search: string;
  offset: number;
  /** Whose bookings are shown; the reader's own when empty. */
  user: string;
  ledgerOffset: number;
}

/** With the places of its lists: after a lost answer, a button that is pressed again leads to the same one. */
export type Overview = XpOverview & Pick<PointsFilter, 'offset' | 'ledgerOffset'>;

export interface PointsControls {
  readonly page: Page;
  readonly filter: PointsFilter;
  change(next: Partial<PointsFilter>): unknown;
}
