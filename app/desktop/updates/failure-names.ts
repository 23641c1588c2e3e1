// How a failed update is named: for the settings, the repair and whoever is asked for help.

export const PREPARATION_FAILED = 'UPDATE_PREPARATION_FAILED';
/** The step before the worker starts. */
export const PREPARE_RESTART = 'prepare-restart';

export const isUpdateCode = (code: unknown): code is string =>
  typeof code === 'string' && /^UPDATE_[A-Z_]+$/.test(code);
export const isFailedPhase = (phase: unknown): phase is string => typeof phase === 'string' && /^[a-z-]+$/.test(phase);
