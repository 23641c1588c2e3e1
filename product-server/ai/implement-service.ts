// The service outside that carries out on the web pages what feedback proposes. It gets the pages, and nothing of who
// asked for it.
import type { AppliedOperation } from '../../app/shared/console/feedback-jobs.ts';
import type { OnceAccess } from './functions.ts';

export interface PageText {
  readonly path: string;
  readonly content: string;
}

export interface ImplementTask {
  readonly title: string;
  readonly description: string;
  readonly diff: string;
  /** Documents, styles and scripts of the working state. */
  readonly files: readonly PageText[];
}

/** The implementation becomes a working state: nobody sees it before the owner has looked at it. */
export interface Implementation {
  /** The files that have changed, whole. */
  readonly files: readonly PageText[];
  readonly operations: readonly AppliedOperation[];
}

export type ImplementService = (task: ImplementTask, access: OnceAccess) => Promise<Implementation>;
