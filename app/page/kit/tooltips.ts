// One look for every tooltip of the page. All elements with a `title` have one: under the pointer, and when a key leads
// there.
// Within an element marked `data-tips="beside"` they lie beside that element: a list stays readable.
import { floatAt } from './floating.ts';

const DELAY = 450;
const LEADS_ON = /^(?:Tab|Arrow\w+|Home|End|Page\w+|F6)$/;
/** The title of a frame is its name, and what lies in it has tooltips of its own. */
const TITLED = '[title]:not(iframe)';

/** Whether the text stands there, whole: a tooltip tells more only where the line is cut, or left away. */
function isRead(element: Element, text: string): boolean {
  const line = [element, ...element.querySelectorAll('*')].find(
    (part) => part.childElementCount === 0 && part.textContent.trim() === text,
  );
  // A text for screen readers alone is as small as a point.
  if (!line || line.getBoundingClientRect().width <= 1) return false;
  let box: Element | null = line;
  while (box && !box.clientWidth) box = box.parentElement;
  // Letters may reach a little beyond their line.
  return box !== null && box.scrollWidth <= box.clientWidth && box.scrollHeight <= box.clientHeight + 4;
}

/** `isTold` says that something else tells more about an element now. */
export function showTooltips(isTold: (element: Element) => boolean = () => false): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let tip: HTMLElement | undefined;
  /** Anyone who opens a dialogue by a key didn't look for the button that has the focus in it. */
  let byKey = false;
  /** The titles that we have borrowed: under the pointer, the system's own tooltip would show as well. */
  const lent = new Map<HTMLElement, string>();
  const changes = new MutationObserver((records) => {
    for (const { target } of records) if ((target as HTMLElement).hasAttribute('title')) take(target as HTMLElement);
  });

  function take(element: HTMLElement): void {
    lent.set(element, element.title);
    element.removeAttribute('title');
    changes.observe(element, { attributeFilter: ['title'] });
  }
  function giveBack(): void {
    changes.disconnect();
    for (const [element, title] of lent) element.title = title;
    lent.clear();
  }
  function hide(): void {
    clearTimeout(timer);
    tip?.remove();
    tip = undefined;
  }
  function leave(): void {
    hide();
    giveBack();
  }
  function show(element: HTMLElement): void {
    const text = lent.get(element) ?? element.title;
    if (!text || !element.isConnected || !element.matches(':hover, :focus-visible') || isTold(element)) return;
    if (isRead(element, text)) return;
    // What the button has opened tells more, and lies where the tip would.
    if (element instanceof HTMLButtonElement && element.popoverTargetElement?.matches(':popover-open')) return;
    tip = document.createElement('div');
    tip.className = 'tip';
    // Screen readers have heard the text with the element.
    tip.ariaHidden = 'true';
    tip.textContent = text;
    const beside = element.closest('[data-tips="beside"]');
    floatAt(tip, element, beside ? { beside } : {});
  }

  const listen = { capture: true, passive: true };
  document.addEventListener(
    'pointerover',
    ({ target, pointerType }) => {
      leave();
      if (pointerType === 'touch') return;
      let nearest: HTMLElement | undefined;
      for (let at = (target as Element).closest<HTMLElement>(TITLED); at; at = at.closest(TITLED)) {
        nearest ??= at;
        take(at);
      }
      if (nearest) timer = setTimeout(show, DELAY, nearest);
    },
    listen,
  );
  document.addEventListener(
    'focusin',
    ({ target }) => {
      const element = target as HTMLElement;
      if (byKey && element.title && element.matches(`${TITLED}:focus-visible`))
        timer = setTimeout(show, DELAY, element);
    },
    listen,
  );
  document.addEventListener(
    'keydown',
    ({ key }) => {
      byKey = LEADS_ON.test(key);
      setTimeout(() => (byKey = false));
    },
    listen,
  );
  // Scrolling closes what floats, and isn't among these: it may be what brought the element into view, and a tip on its
  // way still comes.
  for (const end of ['pointerdown', 'keydown', 'focusout', 'visibilitychange']) {
    document.addEventListener(end, hide, listen);
  }
  window.addEventListener('blur', hide, listen);
  document.documentElement.addEventListener('pointerleave', leave, listen);
}
