// Asks all windows for what was typed in them and not sent, and waits until it is safe.
import type { ShellWindow } from '../../../platform/shell/shell.ts';
import { type Timers, timers } from '../../../platform/time/timers.ts';
import type { WindowKey } from '../../shared/app-state.ts';
import { fieldsOf } from '../../shared/is-record.ts';
import { type HandlersOf, Refusal } from './handlers.ts';

/** How long pages may take, in milliseconds: one that hangs must not hold up the others for longer. */
const TIMEOUT = 2000;
/** How long pages may take before the app ends by itself: nobody was asked whether this is a good moment. */
const LONG_TIMEOUT = 8000;

export interface SaveDrafts {
  /** Saves what is typed in all windows; false if something could not be saved. */
  (): Promise<boolean>;
  /**
   * Saves as well, and lets nobody type from then on, so that nothing gets lost. Gives the way to let them write on. If
   * something could not be saved, it gives nothing, and everybody writes on.
   */
  beforeRestart(): Promise<(() => void) | undefined>;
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
  let isUnsaved = false;

  async function ask(timeout: number): Promise<void> {
    const askedWindows = windows();
    if (askedWindows.size === 0) return;
    round++;
    isUnsaved = false;
    pendingWindows = new Set(askedWindows.keys());
    const answered = new Promise<void>((end) => {
      done = end;
    });
    const cancel = clock.after(timeout, done);
    for (const window of askedWindows.values()) window.send('save-drafts', round);
    await answered;
    cancel();
  }

  async function save(timeout = TIMEOUT): Promise<boolean> {
    running ??= ask(timeout).finally(() => {
      running = undefined;
    });
    await running;
    return !isUnsaved;
  }
  async function beforeRestart(): Promise<(() => void) | undefined> {
    const held = [...windows().values()];
    for (const window of held) window.send('hold-input', true);
    // A round that began before may have missed the last letters.
    await running;
    const isSaved = await save(LONG_TIMEOUT);
    const goOn = () => {
      for (const window of held) if (!window.closed) window.send('hold-input', false);
    };
    if (isSaved) return goOn;
    goOn();
    return undefined;
  }
  return Object.assign(() => save(), {
    beforeRestart,
    requests: {
      'drafts-saved': {
        check: (value: unknown) =>
          value === round || fieldsOf(value).unsaved === round
            ? (value as number)
            : new Refusal({ ok: false } as const),
        run(value: unknown, from: WindowKey) {
          isUnsaved ||= value !== round;
          pendingWindows.delete(from);
          if (pendingWindows.size === 0) done();
          return { ok: true } as const;
        },
      },
    },
  });
}
