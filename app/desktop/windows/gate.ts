// Every request of every window passes here: who calls, then the shape of the value, then the handler.
import type { Caller, Shell } from '../../../platform/shell/shell.ts';
import type { WindowKey } from '../../shared/app-state.ts';
import { ALL_REQUESTS, type RequestName } from '../../shared/requests.ts';
import { UserError } from '../../shared/user-error.ts';
import { type Handler, type Handlers, Refusal } from './handlers.ts';

/** A window that may make requests: its key, and which requests it may make. */
export interface KnownWindow {
  readonly key: WindowKey;
  may(name: RequestName): boolean;
}

/** A page that belongs to the profile before, and is about to go, hears this as well. */
export const UNTRUSTED = 'Untrusted caller';

/** Looks the caller up at the moment of each request: a closed window is nobody. */
export type Recognise = (from: Caller) => KnownWindow | undefined;

/** Runs a request as the given window; also for parts of the main process that act for one. */
export type CallHandler = (name: RequestName, value: unknown, from: WindowKey) => unknown;

export function createCalls(handlers: Handlers): CallHandler {
  return (name, value, from) => {
    const handler = handlers[name] as Handler<RequestName>;
    const checked = handler.check(value);
    return checked instanceof Refusal ? checked.reply : handler.run(checked, from);
  };
}

/** Hands on a refusal as it is. Any other failure is a bug: the page only learns that there was one, so it is reported. */
export const reportingBugs =
  <Given extends readonly unknown[]>(run: (...given: Given) => unknown, report: (error: unknown) => void) =>
  async (...given: Given): Promise<unknown> => {
    try {
      return await run(...given);
    } catch (error) {
      if (!(error instanceof UserError)) report(error);
      throw error;
    }
  };

export function openGate(shell: Pick<Shell, 'handle'>, recognise: Recognise, call: CallHandler): void {
  for (const name of ALL_REQUESTS) {
    shell.handle(name, (from, value) => {
      // A frame inside a window is not the window: pages of others may be shown there.
      const known = from.mainFrame ? recognise(from) : undefined;
      if (!known?.may(name)) throw new Error(UNTRUSTED);
      return call(name, value, known.key);
    });
  }
}
