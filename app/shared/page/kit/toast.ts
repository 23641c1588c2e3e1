// One short message at the bottom of the window, above every dialogue. The page's markup has its element.

const SHOWN = 3500;
/** Screen readers speak only what comes into an element that they know already. */
const KNOWN = 100;

let timer: ReturnType<typeof setTimeout> | undefined;

export function toast(text: string): void {
  const element = document.getElementById('toast');
  if (!element) return;
  const known = element.matches(':popover-open') && element.parentElement === home();
  if (!known) element.textContent = '';
  raise(element);
  clearTimeout(timer);
  timer = setTimeout(
    () => {
      element.textContent = text;
      timer = setTimeout(hide, SHOWN, element);
    },
    known ? 0 : KNOWN,
  );
}

function hide(element: HTMLElement): void {
  element.hidePopover();
  document.body.append(element);
}

const home = () => [...document.querySelectorAll('dialog:modal')].at(-1) ?? document.body;

/** What lies behind an open dialogue is silent for screen readers: the message stands in it, and outlives it. */
function raise(element: HTMLElement): void {
  const place = home();
  if (element.parentElement !== place) place.append(element);
  element.hidePopover();
  element.showPopover();
  if (place === document.body) return;
  place.addEventListener('close', () => place.contains(element) && raise(element), { once: true });
}
