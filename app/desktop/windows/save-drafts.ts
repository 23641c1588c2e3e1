// Asks all windows for what was typed in them and not sent, and waits until it is safe.
import type { ShellWindow } from '../../../platform/shell/shell.ts';
import { type Timers, timers } from '../../../platform/time/timers.ts';
import type { WindowKey } from '../../shared/app-state.ts';
import { type HandlersOf, Refusal } from './handlers.ts';

/** A page that hangs must not hold up the others for longer. */
const PATIENCE = 2000;

export interface SaveDrafts {
  (): Promise<void>;
  readonly requests: HandlersOf<'drafts-saved'>;
}

export function createSaveDrafts(
  windows: () => ReadonlyMap<WindowKey, ShellWindow>,
  clock: Timers = timers,
): SaveDrafts {
  let round = 0;
  let waiting = new Set<WindowKey>();
  let running: Promise<void> | undefined;
  let done = () => {};

  async function ask(): Promise<void> {
    const asked = windows();
    if (asked.size === 0) return;
    round++;
    waiting = new Set(asked.keys());
    const answered = new Promise<void>((end) => {
      done = end;
    });
    const cancel = clock.after(PATIENCE, done);
    for (const window of asked.values()) window.send('save-drafts', round);
    await answered;
    cancel();
  }

  const save = () => {
    running ??= ask().finally(() => {
      running = undefined;
    });
    return running;
  };
  return Object.assign(save, {
    requests: {
      'drafts-saved': {
        check: (value: unknown) => (value === round ? round : new Refusal({ ok: false } as const)),
        run(_: number, from: WindowKey) {
          waiting.delete(from);
          if (waiting.size === 0) done();
          return { ok: true } as const;
        },
      },
    },
  });
}
