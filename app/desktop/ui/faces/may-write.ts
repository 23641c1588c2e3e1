import { appState } from '../ground/state.ts';

/** Others see what one writes: so it needs an account, and nobody writes while reading anonymously. */
export function mayWrite(): boolean {
  const state = appState();
  return !!state?.account && !state.anonymous;
}
