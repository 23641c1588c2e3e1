// Which record of a publication the panel shows: one of the state that the page shows, never an older one than before, and
// from the click to the server's first one a placeholder.
import type { PublicationProgress } from '../../../../../shared/console/publication-progress.ts';
import type { ExactState } from '../../../../../shared/console/review-actions.ts';
import type { ReviewWorkspace, WorkingState } from '../../../../../shared/console/review-workspace.ts';
import { render } from './progress-panel.ts';
import { isExactly, isOlder, publishedWorkspace, tellsOf } from './publication-rules.ts';

export interface ShownProgress {
  readonly panel: HTMLElement;
  /** What the panel shows. */
  readonly told: PublicationProgress;
  /** The newest one of the server. */
  readonly accepted: PublicationProgress | undefined;
  /** The server hasn't told anything of it yet. */
  readonly isExpected: boolean;
  /** Somebody has just asked to publish this one; none any more. */
  expect(state: ExactState | undefined): void;
  /** Looks anew what to show, with this record if it is news. */
  show(record?: PublicationProgress): void;
}

const IDLE: PublicationProgress = { phase: 'idle' };
const now = () => Date.now() / 1000;

export function createShownProgress({
  signal,
  shown,
  refresh,
}: {
  readonly signal: AbortSignal;
  /** What the page shows. */
  shown(): ReviewWorkspace | undefined;
  /** Asks the server. */
  refresh(): unknown;
}): ShownProgress {
  const panel = document.createElement('section');
  panel.className = 'panel publication';
  panel.hidden = true;
  // It counts seconds: read out is only its step, when another one begins.
  panel.ariaLive = 'off';
  let accepted: { readonly record: PublicationProgress; readonly at: number } | undefined;
  let placeholder: PublicationProgress | undefined;
  let shownRecord = IDLE;
  let repaint = () => {};

  function isNews(state: WorkingState | undefined, record: PublicationProgress): boolean {
    const last = accepted?.record;
    return tellsOf(state, record) && !(last && tellsOf(state, last) && isOlder(record, last));
  }

  /** Ages go on between two answers. */
  const clock = setInterval(() => repaint(), 1000);
  signal.addEventListener('abort', () => clearInterval(clock));

  return {
    panel,
    get told() {
      return shownRecord;
    },
    get accepted() {
      return accepted?.record;
    },
    get isExpected() {
      return placeholder !== undefined && isExactly(placeholder, shown()?.working);
    },
    expect(state) {
      placeholder = state && {
        ...state,
        phase: 'prepare',
        workerState: 'unknown',
        operationPercent: 0,
        stagePercent: 0,
        localPending: true,
      };
    },
    show(record) {
      const workspace = shown();
      const state = workspace?.working;
      shownRecord = IDLE;
      if (workspace && publishedWorkspace(workspace)) return;
      if (record && isNews(state, record)) {
        accepted = { record, at: now() };
        placeholder = undefined;
      }
      const current = accepted && tellsOf(state, accepted.record) ? accepted : undefined;
      if (current) shownRecord = current.record;
      else if (placeholder && tellsOf(state, placeholder)) shownRecord = placeholder;
      repaint = render(panel, shownRecord, { version: state?.version, refresh, receivedAt: current?.at });
    },
  };
}
