// The latest snapshot of the app, for everything on the page that draws from it.
import { connectedAgain } from '../../../page/try-again.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { listen } from './bridge.ts';

let latest: AppState | undefined;
const listeners = new Set<(state: AppState) => void>();

export const appState = (): AppState | undefined => latest;

/** The settings profile; empty before the first snapshot. */
export const profileNow = (): string => latest?.profileKey ?? '';

/** Changes with the settings profile and with the account. What belonged to the earlier one must go. */
export const ownerOf = ({ profileKey, account }: AppState): string => `${profileKey}|${account?.id ?? ''}`;

/** Changes with who reads, and how. What one reader has begun, or was offered, is none of the next one's. */
export const readerOf = ({ account, anonymous, config }: Pick<AppState, 'account' | 'anonymous' | 'config'>): string =>
  [account?.id ?? 'guest', anonymous === true, config.serverUrl].join('|');

/** A push without a change brings the very same snapshot, and nobody is woken for it. */
export function takeState(state: AppState): void {
  if (state === latest) return;
  const isBack = state.connected && latest?.connected === false;
  latest = state;
  for (const listener of listeners) listener(state);
  if (isBack) connectedAgain();
}

/** Runs for every new snapshot, until the signal ends it. */
export function onState(listener: (state: AppState) => void, signal?: AbortSignal): void {
  listeners.add(listener);
  signal?.addEventListener('abort', () => listeners.delete(listener), { once: true });
}

export const followState = (): void => listen('state', takeState);
