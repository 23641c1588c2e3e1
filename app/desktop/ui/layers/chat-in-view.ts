// What somebody sees of the chat on the board. Enough of its list may be in view while the newest line lies below the
// edge: that one isn't read yet.

/** The part of the chat's list that has to be in view before it counts as read. */
const IN_VIEW = 0.3;
/** The part of the newest line that has to be in view, or its pixels: a long one may never be seen as a whole. */
const LINE_IN_VIEW = 0.9;
const BEGUN = 64;

export interface SeenOfChat {
  readonly visible: boolean;
  readonly newest: boolean;
  /** The last line that was in view as the newest one: what came after it isn't read. Empty where there was none yet. */
  readonly since?: string | undefined;
}

export function watchChat(changed: (seen: SeenOfChat) => unknown, signal: AbortSignal) {
  let list: Element | undefined;
  let line: HTMLElement | undefined;
  let lastSeen: SeenOfChat = { visible: false, newest: true };
  let since: string | undefined;

  const observer = new IntersectionObserver(
    (entries) => {
      if (signal.aborted) return;
      let { visible, newest } = lastSeen;
      // Several looks may come at once: the last one counts.
      for (const { target, intersectionRatio: share, intersectionRect: part } of entries) {
        if (target === list) visible = share >= IN_VIEW;
        else if (target === line) newest = share >= LINE_IN_VIEW || part.height >= BEGUN;
      }
      if (visible && newest) since = line?.dataset.shareId ?? '';
      if (visible === lastSeen.visible && newest === lastSeen.newest) return;
      lastSeen = { visible, newest };
      changed({ ...lastSeen, since });
    },
    { threshold: Array.from({ length: 11 }, (_, tenths) => tenths / 10) },
  );
  signal.addEventListener('abort', () => observer.disconnect());

  function follow<Target extends Element>(before: Target | undefined, next: Target | undefined): Target | undefined {
    if (before === next) return next;
    if (before) observer.unobserve(before);
    if (next) observer.observe(next);
    return next;
  }
  return {
    get seen() {
      return lastSeen;
    },
    /** To be called after drawing, because the list and its lines may be new elements. */
    settle(next: Element | undefined): void {
      list = follow(list, next);
      line = follow(line, [...(next?.querySelectorAll<HTMLElement>('.msg') ?? [])].at(-1));
    },
  };
}
