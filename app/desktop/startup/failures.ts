// What nobody caught. A forgotten promise harms its own work alone: it is written down, and the app goes on. After an
// exception nobody knows what still holds: the app ends in order, so that no draft is lost, and starts again.
import { basename } from 'node:path';

/** In milliseconds. An app that fails again so soon would do so for ever. */
const SOON = 60_000;

export interface FailureParts {
  /** When the run before this one ended by such an exception. */
  readonly lastEnd: number | undefined;
  log(event: string): void;
  isQuitting(): boolean;
  /** Ends the app's parts, as at every end. */
  end(): Promise<void>;
  restart(now: number): void;
  /** Asks the user how to go on. */
  ask(): void;
}

export interface Failures {
  rejected(reason: unknown): void;
  /** A page's request failed. The page learns that it did, and not where. */
  inRequest(error: unknown): void;
  /** A page's own scripts failed. */
  inPage(error: unknown): void;
  thrown(error: unknown): void;
}

/** Name and place of a failure, but not its words: they may quote what somebody wrote. */
function describeFailure(error: unknown): string {
  if (!(error instanceof Error)) return typeof error;
  const places = Array.from((error.stack ?? '').matchAll(/^ +at .*?([^\s(]+:\d+:\d+)\)?$/gm), ([, place = '']) =>
    basename(place),
  );
  return `${(error as NodeJS.ErrnoException).code ?? error.name}:${places.slice(0, 4).join(' ')}`;
}

export function createFailures(parts: FailureParts): Failures {
  const noted = new Set<string>();
  const note = (kind: string, error: unknown) => {
    console.error(error);
    const event = `${kind}:${describeFailure(error)}`;
    // A failure that comes every few seconds would push everything else out of the log.
    if (!noted.has(event)) parts.log(event);
    noted.add(event);
  };
  return {
    rejected: (reason) => note('unhandled-rejection', reason),
    // Windows that close at the end break off what they asked for.
    inRequest: (error) => parts.isQuitting() || note('request-failed', error),
    inPage: (error) => parts.isQuitting() || note('page-failed', error),
    thrown(error) {
      note('uncaught-exception', error);
      if (parts.isQuitting()) return;
      const at = Date.now();
      const again = parts.lastEnd !== undefined && Math.abs(at - parts.lastEnd) < SOON;
      void parts.end().then(() => (again ? parts.ask() : parts.restart(at)));
    },
  };
}
