// One short message at the bottom of the window, above every dialogue. The page's markup has its element.

const SHOWN = 3500;

let timer: ReturnType<typeof setTimeout> | undefined;

export function toast(text: string): void {
  const element = document.getElementById('toast');
  if (!element) return;
  raise(element);
  element.textContent = text;
  clearTimeout(timer);
  timer = setTimeout(() => {
    element.hidePopover();
    document.body.append(element);
  }, SHOWN);
}

/** What lies behind an open dialogue is silent for screen readers: the message stands in it, and outlives it. */
function raise(element: HTMLElement): void {
  const dialog = [...document.querySelectorAll('dialog:modal')].at(-1);
  const home = dialog ?? document.body;
  if (element.parentElement !== home) home.append(element);
  element.hidePopover();
  element.showPopover();
  dialog?.addEventListener('close', () => dialog.contains(element) && raise(element), { once: true });
}
