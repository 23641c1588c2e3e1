// Brings into view what a link points to, or what somebody has just written: a post, a comment, a picture, a message.

const PULSE = { duration: 2400, iterations: 2 };

/** Frames until rows that come into sight have their true height: before that, they guess it. */
const SETTLED = 3;

/** What is far away is there at once: nobody could read what flies past. */
export function bringToMiddle(item: Element): void {
  const isFar = Math.abs(item.getBoundingClientRect().top) > 2 * window.innerHeight;
  const isStill = isFar || matchMedia('(prefers-reduced-motion: reduce)').matches;
  let frames = isStill ? SETTLED : 0;
  const scroll = () => {
    item.scrollIntoView({ block: 'center', behavior: isStill ? 'instant' : 'smooth' });
    if (frames-- > 0) requestAnimationFrame(scroll);
  };
  scroll();
}

export function highlightShared(id: string, host: ParentNode = document): boolean {
  if (!/^[0-9a-f]{32}$/.test(id)) return false;
  const item = host.querySelector<HTMLElement>(`[data-share-id="${id}"], #comment-${id}`);
  if (!item) return false;
  if (item.tabIndex < 0 && !item.hasAttribute('tabindex')) item.tabIndex = -1;
  for (const before of document.querySelectorAll('.shared-focus')) before.classList.remove('shared-focus');
  item.classList.add('shared-focus');
  item.focus({ preventScroll: true });
  // Whoever is drawing at this moment still puts the line back that was read before.
  queueMicrotask(() => bringToMiddle(item));
  const color = getComputedStyle(item).getPropertyValue('--live');
  item.animate({ outline: [`2px solid ${color}`, '2px solid transparent'] }, PULSE);
  return true;
}
