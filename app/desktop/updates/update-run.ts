// What this run of the app knows of updates, and who is busy with them.
import type { UpdateState } from '../../shared/app-state.ts';
import type { UpdateItem } from './release-feed.ts';

export interface StagedUpdate extends UpdateItem {
  /** The proven installer. */
  readonly file: string;
}

export interface UpdateRun {
  /** Replaced whole at every change. */
  state: UpdateState;
  /** The newest release, where it is newer than this build. */
  known?: UpdateItem | undefined;
  staged?: StagedUpdate | undefined;
  /** No two of these at a time, but for the staging that a selection asks for. */
  readonly busy: {
    checking: boolean;
    staging: boolean;
    /** The newest release is confirmed, to be installed. */
    selecting: boolean;
    installing: boolean;
    /** The repair loads the update that it finds. That then waits for its user. */
    repairing: boolean;
  };
}

export const newRun = (): UpdateRun => ({
  state: { status: 'idle', message: '' },
  busy: { checking: false, staging: false, selecting: false, installing: false, repairing: false },
});
