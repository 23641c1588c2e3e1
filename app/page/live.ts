// What a view asks for and keeps current. One request at a time; an answer that comes late, or for somebody who has
// gone, draws nothing; a failure keeps what stood there. News that bring something else under the pointer take no press.
//   const posts = live({ load: () => ask('list', …), owner: () => `${account}|${layer}`, draw: show, signal })
//   await posts.refresh()

import { drawNews, pressedNow } from './kit/blind-press.ts';

export interface Live {
  /** Tells whether something was drawn. During a request, everybody who asks waits for one more after it. */
  refresh(): Promise<boolean>;
  /** A timer passes over its turn while this is true. */
  readonly busy: boolean;
}

export interface LiveParts<Value> {
  load(): Promise<Value>;
  /** Names for whom something is asked, and about what. When it changes, what was asked before is forgotten. */
  owner(): unknown;
  draw(value: Value): void;
  failed?(error: unknown): void;
  /** Ends together with the view. */
  readonly signal?: AbortSignal;
}

interface PendingRequest {
  readonly owner: unknown;
  /** The button whose user waits for the answer. */
  pressed: Element | undefined;
  done: Promise<boolean>;
  again?: Promise<boolean>;
}

export function live<Value>({ load, owner, draw, failed, signal }: LiveParts<Value>): Live {
  let running: PendingRequest | undefined;

  async function answer(asked: PendingRequest): Promise<boolean> {
    const result = await load().then(
      (value) => ({ value }),
      (error: unknown) => ({ error }),
    );
    const wanted = running === asked && owner() === asked.owner && !signal?.aborted;
    if (running === asked) running = undefined;
    if (!wanted) return false;
    drawNews(() => ('value' in result ? draw(result.value) : failed?.(result.error)), asked.pressed);
    return 'value' in result;
  }

  function start(pressed: Element | undefined): Promise<boolean> {
    const asked: PendingRequest = { owner: owner(), pressed, done: Promise.resolve(false) };
    running = asked;
    asked.done = answer(asked);
    return asked.done;
  }

  function refresh(pressed = pressedNow()): Promise<boolean> {
    if (signal?.aborted) return Promise.resolve(false);
    if (!running || running.owner !== owner()) return start(pressed);
    const asked = running;
    asked.pressed = pressed ?? asked.pressed;
    // What is under way may have been answered before the change that somebody asks about.
    asked.again ??= asked.done.then(() => refresh(asked.pressed));
    return asked.again;
  }

  return {
    refresh: () => refresh(),
    get busy() {
      return running !== undefined && running.owner === owner();
    },
  };
}
