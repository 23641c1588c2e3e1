import type { Page } from '../page.ts';

/** What is asked for, and how to ask for something else. */
export interface Wanted {
  search: string;
  offset: number;
  /** Whose bookings are shown; the reader's own when empty. */
  user: string;
  ledgerOffset: number;
}

export interface Asking {
  readonly page: Page;
  readonly wanted: Wanted;
  change(next: Partial<Wanted>): unknown;
}
