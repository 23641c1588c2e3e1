// Lets a program try the website view: an argument names the first page, and a file tells how the view fares.
import { join } from 'node:path';
import { writeFileSafely } from '../../../platform/files/safe-write.ts';
import type { SiteViewReply, SiteViewState } from '../../shared/website/site-view.ts';
import { sanitizeSiteURL } from './site-address.ts';
import { isSiteAction } from './site-browser.ts';

const START = '--browser-start-url=';
const SHORT = 256;

export interface SiteViewStatus {
  /** Gives the first page once, and nothing after that. */
  takeStartPage(): string | undefined;
  asked(action: unknown, fromMain: boolean): void;
  answered(reply: SiteViewReply): void;
  changed(state: SiteViewState): void;
}

export function createSiteViewStatus(folder: string, args: readonly string[], first: SiteViewState): SiteViewStatus {
  let startPage = sanitizeSiteURL(args.find((arg) => arg.startsWith(START))?.slice(START.length));
  let state = first;
  let reply: SiteViewReply | undefined;
  let [action, caller] = ['initial', 'other'];

  function write(): void {
    const { native, open, loading } = state;
    const latest = { native, open, loading, error: state.error.slice(0, SHORT) };
    const told = reply && 'native' in reply ? reply.native : undefined;
    const error = ((reply?.ok === false && reply.error) || state.error).slice(0, SHORT);
    const status = { action, caller, ok: reply?.ok === true, native: told ?? native, open, loading, error };
    try {
      writeFileSafely(
        join(folder, 'native-browser-status.json'),
        JSON.stringify({ ...status, latestState: latest }, null, 2),
      );
    } catch {
      // Whoever waits for the file sees that it is missing.
    }
  }
  write();
  return {
    takeStartPage() {
      const page = startPage;
      startPage = undefined;
      return page;
    },
    asked(wanted, fromMain) {
      action = isSiteAction(wanted) ? wanted : 'invalid';
      caller = fromMain ? 'main' : 'other';
    },
    answered(next) {
      reply = next;
      write();
    },
    changed(next) {
      state = next;
      write();
    },
  };
}
