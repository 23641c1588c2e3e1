// Goes along when the user looks at another tab of a browser, but never pulls the window away from what is being written.
import type { AppState } from '../../../shared/app-state.ts';
import { request } from '../ground/bridge.ts';
import { addressBar } from '../ground/current-bar.ts';
import { isEditing } from '../ground/editing.ts';
import { appState, onState } from '../ground/state.ts';
import { isWritingOutside } from '../ground/writing-outside.ts';

const RETRY_INTERVAL = 1000;

const targetOf = ({ browserFollowTarget: target, paused }: AppState) => (paused ? undefined : target?.key);

/** `followed`: the window shows another page now. */
export function followBrowser(followed: () => void): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let asking = false;
  let lastKey: number | undefined;
  let askedAt = 0;

  async function follow(): Promise<void> {
    clearTimeout(timer);
    const state = appState();
    const key = state && targetOf(state);
    if (asking || !state || key === undefined || document.hidden) return;
    // The same wish at most once a second: its refusal brings a snapshot, and that would ask again.
    const early = key === lastKey ? askedAt + RETRY_INTERVAL - performance.now() : 0;
    if (early > 0 || isEditing()) {
      timer = setTimeout(follow, early > 0 ? early : RETRY_INTERVAL);
      return;
    }
    asking = true;
    lastKey = key;
    askedAt = performance.now();
    const waits = await isWritingOutside(state);
    const reply = waits ? undefined : await request('follow-browser', { key }).catch(() => undefined);
    if (reply?.ok) {
      addressBar()?.goAlong();
      followed();
    }
    asking = false;
    void follow();
  }
  onState(() => void follow());
  document.addEventListener('visibilitychange', () => void follow());
  void follow();
}
