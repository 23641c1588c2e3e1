// The development page from top to bottom: a line and a module for each section.
//
// How a section joins:
//   1. Its module here exports `(workspace, page) => template`. `workspace` is what the page shows: `ReviewWorkspace`, in
//      `app/shared/console/review-workspace.ts`. `page` has the page's own controls, see `controls.ts`: the error line,
//      action buttons, the question before a review action, what its reader has chosen. Links and times: `links.ts`.
//   2. Its line below. What isn't there (no ledger, no jobs) draws `nothing`.
//   3. A section that `stays` is also there once everything is published, folded below the notice that says so.
// What belongs to an area stands in its card (`area-card.ts`); what other scripts of the page use, in `outside.ts`.
// Sections are drawn anew with each answer, and lit keeps the nodes: folds stay as their reader left them, rows need
// keys. While somebody types, all of it goes on showing the state from before; only what would mislead reads
// `page.newest`. Marks (`data-health`) tell the navigation how the page is.
import type { ReviewWorkspace } from '../../../../shared/console/review-workspace.ts';
import { automations } from './approval/automation.ts';
import { comparison } from './approval/comparison.ts';
import { feedbackJobs } from './feedback/feedback-jobs.ts';
import { feedbackArchive, feedbackWorker } from './feedback/feedback-worker.ts';
import { workLog } from './feedback/work-log.ts';
import type { DevelopmentPage } from './ground/controls.ts';
import { elsewhere, explanation, progress, resume, summary } from './publishing/publishing.ts';
import { reports } from './publishing/readiness.ts';
import { audit } from './versions/audit.ts';
import { ledger } from './versions/ledger.ts';
import { restorePoints } from './versions/restore-points.ts';
import { workingState } from './versions/working-state.ts';

export type Section = (workspace: ReviewWorkspace, page: DevelopmentPage) => unknown;

export const SECTIONS: readonly { readonly draw: Section; readonly stays?: true }[] = [
  { draw: workingState },
  { draw: summary },
  { draw: progress },
  { draw: explanation },
  { draw: elsewhere },
  { draw: resume },
  { draw: comparison },
  { draw: reports, stays: true },
  { draw: automations, stays: true },
  { draw: restorePoints, stays: true },
  { draw: ledger },
  { draw: audit },
  { draw: workLog },
  // Requests can be permitted also while all is published: otherwise they would wait for the next state.
  { draw: feedbackJobs, stays: true },
  { draw: feedbackArchive },
  { draw: feedbackWorker },
];
