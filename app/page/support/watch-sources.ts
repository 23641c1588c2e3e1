// While an answer that rests on what others wrote is on screen, the server is asked every few seconds whether all of it
// still stands. What can't be confirmed goes, for whatever reason; back on the page, people see it only confirmed.
//
//   idle ──add──▶ waiting ⇄ checking          hidden page: nothing is asked, all are hidden
import { SOURCE_CHECKS, SOURCE_TOKEN } from '../../shared/support/help.ts';

const INTERVAL = 4000;
const DEADLINE = 5000;
/** Characters of JSON that one request may carry. */
const LONGEST = 7900;

export interface WatchedAnswer {
  readonly token: string;
  isThere(): boolean;
  show(shown: boolean): void;
  /** The answer's sources are gone: what rests on them goes as well. */
  replace(): void;
}

/** Asks whether the sources of these answers still stand. The reply has one truth for each token, in their order. */
export type AskSources = (
  answers: readonly WatchedAnswer[],
  signal: AbortSignal,
) => Promise<Readonly<Record<string, unknown>>>;

export interface SourceWatcher {
  add(answer: WatchedAnswer): void;
}

const groupsOf = (all: Iterable<WatchedAnswer>): WatchedAnswer[][] => {
  const groups: WatchedAnswer[][] = [];
  for (const answer of all) {
    const last = groups.at(-1);
    const with_ = [...(last ?? []), answer];
    const fits = JSON.stringify({ sourceChecks: with_.map(({ token }) => token) }).length <= LONGEST;
    if (last && with_.length <= SOURCE_CHECKS && fits) last.push(answer);
    else groups.push([answer]);
  }
  return groups;
};

export function watchSources(ask: AskSources, closed: AbortSignal): SourceWatcher {
  const watched = new Set<WatchedAnswer>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let running: AbortController | undefined;
  let checksAgain = false;

  function replace(answer: WatchedAnswer): void {
    watched.delete(answer);
    if (answer.isThere()) answer.replace();
  }

  function later(): void {
    clearTimeout(timer);
    timer = undefined;
    if (watched.size && !closed.aborted && !document.hidden) timer = setTimeout(check, INTERVAL);
  }

  async function judge(group: readonly WatchedAnswer[], own: AbortController, signal: AbortSignal): Promise<void> {
    const late = new Promise<never>((_, fail) => signal.addEventListener('abort', () => fail(signal.reason)));
    const reply = await Promise.race([ask(group, signal), late]).catch(() => undefined);
    if (own.signal.aborted || closed.aborted) return;
    const { ok, current } = reply ?? {};
    const sound =
      ok === true &&
      Array.isArray(current) &&
      current.length === group.length &&
      current.every((each) => typeof each === 'boolean');
    for (const [at, answer] of group.entries()) {
      if (!watched.has(answer)) continue;
      if (sound && current[at]) answer.show(true);
      else replace(answer);
    }
  }

  async function check(): Promise<void> {
    clearTimeout(timer);
    timer = undefined;
    if (closed.aborted || document.hidden || running) return;
    for (const answer of watched) if (!answer.isThere()) watched.delete(answer);
    if (!watched.size) return;
    const own = new AbortController();
    running = own;
    const signal = AbortSignal.any([own.signal, AbortSignal.timeout(DEADLINE)]);
    await Promise.all(groupsOf(watched).map((group) => judge(group, own, signal)));
    running = undefined;
    if (!checksAgain) return later();
    checksAgain = false;
    await check();
  }

  function comeBack(): void {
    if (document.hidden) return;
    if (running) checksAgain = true;
    else void check();
  }
  function goAway(): void {
    for (const answer of watched) answer.show(false);
    clearTimeout(timer);
    timer = undefined;
    checksAgain = false;
    running?.abort();
  }
  document.addEventListener('visibilitychange', () => (document.hidden ? goAway() : comeBack()), { signal: closed });
  window.addEventListener('focus', comeBack, { signal: closed });
  closed.addEventListener('abort', () => {
    clearTimeout(timer);
    running?.abort();
    watched.clear();
  });

  return {
    add(answer) {
      if (!SOURCE_TOKEN.test(answer.token)) return answer.replace();
      watched.add(answer);
      if (document.hidden) answer.show(false);
      if (!running && timer === undefined) later();
    },
  };
}
