// What is half-written in the protected Control Room. Its page has no way to the app, so the app looks again and again:
// what stood there last waits for its writer when the page goes, or the window is closed.
import { isDeepStrictEqual } from 'node:util';
import type { SiteWindow } from '../../../platform/shell/site-window.ts';
import type { Timers } from '../../../platform/time/timers.ts';
import type { AppState } from '../../shared/app-state.ts';
import { isRecord } from '../../shared/is-record.ts';

/** What was half-written when its writer's sign-in ended, or their window: theirs alone, and sealed. */
export interface KeptWords {
  read(): readonly unknown[];
  write(words: readonly unknown[]): void;
}

export interface ProtectedWordsParts {
  readonly words: KeptWords;
  readonly clock: Pick<Timers, 'after'>;
  state(): Pick<AppState, 'account'>;
}

export interface ProtectedWords {
  /** A page has just come there: it gets what waits. The app's own window still finds it, too. */
  bring(site: SiteWindow): Promise<void>;
  /** What is half-written there, and in no other window. */
  now(): Promise<unknown>;
  /** What waits for the app's own window, and doesn't stand there as well. */
  elsewhere(): readonly unknown[];
  /** The app's own window has these words now. */
  handOver(words: readonly unknown[]): void;
  /** Keeps what is half-written there, because the page is going. */
  keep(): void;
  /** Forgets the page and its words, because somebody else is coming. */
  forget(): void;
}

const EVENT = 'tivora-admin-words';
/** In milliseconds. What is sent shortly before the window closes must not come back as if it were still unsent. */
const LOOK = 500;

export const hasWords = (words: unknown): boolean => isRecord(words) && Object.keys(words).length > 0;

export function createProtectedWords({ words, clock, state }: ProtectedWordsParts): ProtectedWords {
  let site: SiteWindow | undefined;
  let latest: unknown;
  /** The page that stands there has got what waited. */
  let isGiven = false;
  /** Waiting words that the protected page has got as well. */
  let held: readonly unknown[] = [];
  /** Words that the app's own window has taken over. */
  let taken: readonly unknown[] = [];

  const isAmong = (all: readonly unknown[], unsent: unknown) => all.some((each) => isDeepStrictEqual(each, unsent));
  const elsewhere = () => words.read().filter((each) => !isAmong(held, each));
  // Somebody else may have signed in there since: what they write isn't this account's.
  const ask = (of: SiteWindow) => of.hand(EVENT, { of: state().account?.username ?? '' });

  async function give(to: SiteWindow): Promise<void> {
    isGiven = true;
    taken = [];
    held = words.read();
    if (held.length > 0) await to.hand(EVENT, { given: held });
  }

  function keep(): void {
    if (hasWords(latest) && !isAmong([...held, ...taken], latest)) words.write([latest, ...elsewhere()]);
    latest = undefined;
    isGiven = false;
    held = [];
  }

  /** What is sent from there must not stand in the app's own window again, as if it were still to be sent. */
  function follow(unsent: unknown): void {
    const next = hasWords(unsent) ? [unsent] : [];
    if (isDeepStrictEqual(next, held)) return;
    words.write([...next, ...elsewhere()]);
    held = next;
  }

  function watch(of: SiteWindow): void {
    let page = {};
    const wait = () => clock.after(LOOK, () => void look());
    async function look(): Promise<void> {
      const asked = page;
      const unsent = await ask(of).catch(() => undefined);
      if (site !== of) return;
      if (asked === page && unsent !== undefined) {
        latest = unsent;
        // The reader has loaded the page anew: what stood there comes back.
        if (!isGiven) await give(of).catch(() => {});
        else if (held.length > 0) follow(unsent);
      }
      wait();
    }
    of.on('navigated', () => {
      page = {};
      if (site === of) keep();
    });
    of.on('closed', () => {
      if (site !== of) return;
      keep();
      site = undefined;
    });
    wait();
  }

  return {
    async bring(to) {
      if (site !== to) {
        site = to;
        watch(to);
      }
      await give(to);
    },
    async now() {
      const unsent = site && (await ask(site));
      return isAmong(taken, unsent) ? {} : unsent;
    },
    elsewhere,
    handOver(given) {
      held = [];
      taken = given;
    },
    keep,
    forget() {
      site = undefined;
      latest = undefined;
      held = [];
      taken = [];
    },
  };
}
