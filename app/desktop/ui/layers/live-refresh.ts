// Keeps an open Second Layer current, and never disturbs: a small question every few seconds, and what is shown is
// loaded anew only after a change, while nobody types, decides, or watches something.
import { live } from '../../../page/live.ts';

const POLL_INTERVAL = 2500;

export interface RefreshParts {
  /** What is shown now. Nothing while there is nothing to keep current. */
  shown(): ShownLayer | undefined;
  revision(layer: string): Promise<unknown>;
  /** Whether somebody types, decides or watches something, and may not be disturbed. */
  busy(): boolean;
}

export interface ShownLayer {
  readonly layer: string;
  readonly revision: unknown;
  /** Tells whether the view shows the changes now. */
  refresh(): Promise<boolean>;
  adopt(revision: unknown): void;
}

export function keepCurrent({ shown, revision, busy }: RefreshParts): void {
  let refreshing = false;
  const changes = live({
    load: async () => revision(shown()?.layer ?? ''),
    owner: () => shown()?.refresh,
    async draw(next) {
      const now = shown();
      if (!now || next === now.revision || busy()) return;
      refreshing = true;
      // What failed is asked for again at the next turn.
      const done = await now.refresh().catch(() => false);
      refreshing = false;
      if (done && shown()?.refresh === now.refresh) now.adopt(next);
    },
  });
  setInterval(() => {
    if (shown() && !refreshing && !changes.busy && !busy()) void changes.refresh();
  }, POLL_INTERVAL);
}
