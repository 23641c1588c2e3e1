// One short message at the bottom of the window, above every dialogue.

const SHOWN = 3500;

let timer: ReturnType<typeof setTimeout> | undefined;

export function toast(text: string): void {
  const element = document.getElementById('toast') ?? create();
  // What lies behind an open dialogue is silent for screen readers.
  const home = [...document.querySelectorAll('dialog:modal')].at(-1) ?? document.body;
  if (element.parentElement !== home) home.append(element);
  element.hidePopover();
  element.showPopover();
  element.textContent = text;
  clearTimeout(timer);
  timer = setTimeout(() => element.hidePopover(), SHOWN);
}

export function create(): HTMLElement {
  const element = document.createElement('div');
  element.id = 'toast';
  element.className = 'toast';
  element.setAttribute('role', 'status');
  element.popover = 'manual';
  document.body.append(element);
  return element;
}
