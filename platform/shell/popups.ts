// Pages that another page opened: they get nothing, and close.
import type { DevTools } from './devtools-pipe.ts';

export interface Popups {
  refuse(target: string, session: string): void;
  /** Whether this is a refused page: nothing that it asks for may leave. */
  has(frame: string): boolean;
}

export function createPopups(devtools: DevTools): Popups {
  const refused = new Set<string>();
  devtools.on('Target.targetDestroyed', ({ targetId }) => void refused.delete(targetId));
  async function close(targetId: string, session: string): Promise<void> {
    // The page shares a process with its opener: closed while it waits for us, it would leave that one waiting for
    // ever.
    await devtools.send('Runtime.runIfWaitingForDebugger', {}, session);
    await devtools.send('Target.closeTarget', { targetId });
  }
  return {
    refuse(target, session) {
      refused.add(target);
      close(target, session).catch(() => {});
    },
    has: (frame) => refused.has(frame),
  };
}
