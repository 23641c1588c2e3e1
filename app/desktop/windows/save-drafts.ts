// Asks all windows for what was typed in them and not sent, and waits until it is safe.
import type { ShellWindow } from '../../../platform/shell/shell.ts';
import { type Timers, timers } from '../../../platform/time/timers.ts';
import type { WindowKey } from '../../shared/app-state.ts';
import { type HandlersOf, Refusal } from './handlers.ts';

/** A page that hangs must not hold up the others for longer. */
const TIMEOUT = 2000;
/** Before the app ends by itself: nobody was asked whether this is a good moment. */
const LONG_TIMEOUT = 8000;

export interface SaveDrafts {
  (): Promise<void>;
  /** From now on nothing can be typed, so nothing gets lost. Gives the way back. */
  beforeRestart(): Promise<() => void>;
  readonly requests: HandlersOf<'drafts-saved'>;
}

export function createSaveDrafts(
  windows: () => ReadonlyMap<WindowKey, ShellWindow>,
  clock: Timers = timers,
): SaveDrafts {
  let round = 0;
  let pendingWindows = new Set<WindowKey>();
  let running: Promise<void> | undefined;
  let done = () => {};

  async function ask(timeout: number): Promise<void> {
    const askedWindows = windows();
    if (askedWindows.size === 0) return;
    round++;
    pendingWindows = new Set(askedWindows.keys());
    const answered = new Promise<void>((end) => {
      done = end;
    });
    const cancel = clock.after(timeout, done);
    for (const window of askedWindows.values()) window.send('save-drafts', round);
    await answered;
    cancel();
  }

  const save = (timeout = TIMEOUT) => {
    running ??= ask(timeout).finally(() => {
      running = undefined;
    });
    return running;
  };
  async function beforeRestart(): Promise<() => void> {
    const held = [...windows().values()];
    for (const window of held) window.send('hold-input', true);
    // One that began before may have missed the last letters.
    await running;
    await save(LONG_TIMEOUT);
    return () => {
      for (const window of held) if (!window.closed) window.send('hold-input', false);
    };
  }
  return Object.assign(() => save(), {
    beforeRestart,
    requests: {
      'drafts-saved': {
        check: (value: unknown) => (value === round ? round : new Refusal({ ok: false } as const)),
        run(_: number, from: WindowKey) {
          pendingWindows.delete(from);
          if (pendingWindows.size === 0) done();
          return { ok: true } as const;
        },
      },
    },
  });
}
