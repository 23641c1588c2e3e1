// Which record of a publication the panel shows: one that belongs to the state on the page, and never an older one than
// before. From the click until the server's first record, it shows a placeholder.
import type { PublicationProgress } from '../../../../../shared/console/publication-progress.ts';
import type { ExactState } from '../../../../../shared/console/review-actions.ts';
import type { ReviewWorkspace, WorkingState } from '../../../../../shared/console/review-workspace.ts';
import { render } from './progress-panel.ts';
import { isExactly, isOlder, publishedWorkspace, tellsOf } from './publication-rules.ts';

export interface ShownProgress {
  readonly panel: HTMLElement;
  /** The record that the panel shows. */
  readonly told: PublicationProgress;
  /** The newest record that the server has sent. */
  readonly accepted: PublicationProgress | undefined;
  /** Whether a publication was asked for, and the server hasn't told anything of it yet. */
  readonly isExpected: boolean;
  /** Shows a placeholder for the state that somebody has just asked to publish; without a state, none any more. */
  expect(state: ExactState | undefined): void;
  /** Decides anew what the panel shows, with this record if it is news. */
  show(record?: PublicationProgress): void;
}

const IDLE: PublicationProgress = { phase: 'idle' };
const now = () => performance.now() / 1000;

export function createShownProgress({
  signal,
  shown,
  refresh,
}: {
  readonly signal: AbortSignal;
  /** The working state that the page shows. */
  shown(): ReviewWorkspace | undefined;
  /** Asks the server for the progress. */
  refresh(): unknown;
}): ShownProgress {
  const panel = document.createElement('section');
  panel.className = 'panel publication';
  panel.hidden = true;
  // The panel counts seconds, which nobody wants read out: only its step is, when another one begins.
  panel.ariaLive = 'off';
  let accepted: { readonly record: PublicationProgress; readonly at: number } | undefined;
  let placeholder: PublicationProgress | undefined;
  let shownRecord = IDLE;
  let repaint = () => {};

  function isNews(state: WorkingState | undefined, record: PublicationProgress): boolean {
    const last = accepted?.record;
    return tellsOf(state, record) && !(last && tellsOf(state, last) && isOlder(record, last));
  }

  /** Repaints the panel each second: ages go on counting between two answers. */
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
