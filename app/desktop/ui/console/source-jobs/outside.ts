// What other scripts find of the development worker on the window.
import {
  type DevelopmentWorker,
  type JobSummary,
  SOURCE_WORK_STATES,
  type SourceJob,
} from '../../../../shared/console/source-jobs-actions.ts';
import { type AiKit, draw, pageOf } from '../ai/outside.ts';
import { configure, credential } from './edit-worker.ts';
import { detail, inspectExisting } from './open-job.ts';
import { submit } from './submit-job.ts';
import { workerPanel } from './worker-panel.ts';

export const TivoraAdminDevelopment = {
  states: SOURCE_WORK_STATES,
  /** Draws the worker below what stands in the element already. */
  render(element: HTMLElement, worker: DevelopmentWorker | undefined, kit: AiKit): void {
    if (!worker) return;
    const place = document.createElement('div');
    element.append(place);
    draw(place, worker, kit, (page) => workerPanel(page, worker));
  },
  configure: (kit: AiKit, worker: DevelopmentWorker) => configure(pageOf(kit), worker),
  credential: (kit: AiKit, worker: DevelopmentWorker) => credential(pageOf(kit), worker),
  submit: (kit: AiKit, worker: DevelopmentWorker) => submit(pageOf(kit), worker),
  detail: (kit: AiKit, job: JobSummary) => detail(pageOf(kit), job),
  inspectExisting: (kit: AiKit, job: SourceJob) => inspectExisting(pageOf(kit), job),
};
