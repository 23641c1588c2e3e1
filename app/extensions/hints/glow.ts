// The toolbar button of a tab: it glows where others are, or where there is something to read.
import type { BrowserApi } from '../browser-api.ts';
import type { Environment } from '../environment.ts';
import { createSessionMap } from '../session-map.ts';

const PLAIN = 'icon.png';
const LIT = 'icon-active.png';
const STEP = 650;
const STEPS = 6;
/** A page calls only now and then, in however many tabs it is. */
const CALL_INTERVAL = 90_000;

export function createGlow(api: BrowserApi, environment: Pick<Environment, 'now' | 'after'>) {
  /** The tabs whose button says something of their page. */
  const marked = createSessionMap<number, true>(api, 'markedTabs');
  const calledAt = createSessionMap<string, number>(api, 'calledPages', 200);
  const blinking = new Map<number, () => void>();

  const show = (tabId: number, path: string) => void api.action.setIcon({ tabId, path }).catch(() => undefined);

  function stopBlinking(tabId: number): void {
    blinking.get(tabId)?.();
    blinking.delete(tabId);
  }

  function plain(tabId: number): void {
    stopBlinking(tabId);
    if (marked.has(tabId)) show(tabId, PLAIN);
  }

  function blink(tabId: number, may: () => boolean, step = 1): void {
    stopBlinking(tabId);
    const stop = environment.after(STEP, () => {
      if (!may()) return plain(tabId);
      show(tabId, step % 2 ? LIT : PLAIN);
      if (step < STEPS) return blink(tabId, may, step + 1);
      blinking.delete(tabId);
      show(tabId, LIT);
    });
    blinking.set(tabId, stop);
  }

  return {
    known: Promise.all([marked.known, calledAt.known]),
    plain,
    /** Sets what the button says when the pointer rests on it. */
    name(tabId: number, title: string): void {
      marked.set(tabId, true);
      void api.action.setTitle({ tabId, title }).catch(() => undefined);
    },
    /** Lights the button. True when the page calls, and others may be told. */
    light(tabId: number, layer: string, may: () => boolean): boolean {
      marked.set(tabId, true);
      if (!blinking.has(tabId)) show(tabId, LIT);
      if (Math.abs(environment.now() - (calledAt.get(layer) ?? Number.NEGATIVE_INFINITY)) < CALL_INTERVAL) return false;
      calledAt.set(layer, environment.now());
      blink(tabId, may);
      return true;
    },
    plainAll(): void {
      for (const tabId of marked.keys()) plain(tabId);
    },
    /** Takes back what any button says: nothing is asked any more, so nothing may be said of any page. */
    fallSilent(): void {
      for (const tabId of marked.keys()) {
        plain(tabId);
        // Without a title of ours, browsers show the extension's own name.
        void api.action.setTitle({ tabId, title: '' }).catch(() => undefined);
      }
      marked.clear();
    },
    /** The tab is gone. */
    forget(tabId: number): void {
      stopBlinking(tabId);
      marked.delete(tabId);
    },
  };
}
