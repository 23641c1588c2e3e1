// A program of its own that shows the console adds a bar to the page, with its state and its buttons. Here that becomes a
// menu in the header. Label and buttons are moved, not copied: the program goes on using them.
import { boxOf, windowSize } from '../../../../page/kit/lengths.ts';

const BAR = 'tivora-desktop-status';
const PANEL = 'tivora-desktop-menu-panel';
/** How far the menu stays away from the window's edges, in pixels. */
const MARGIN = 12;
const BELOW = 20;

interface Parts {
  readonly bar: HTMLElement;
  readonly label: HTMLElement;
  readonly buttons: HTMLElement;
}

function partsOf(bar: HTMLElement): Parts | undefined {
  const label = bar.querySelector('strong');
  const buttons = bar.querySelector('span');
  return label && buttons?.querySelector('button') ? { bar, label, buttons } : undefined;
}

function upgrade({ bar, label, buttons }: Parts): void {
  const menu = document.createElement('details');
  const title = document.createElement('summary');
  const panel = document.createElement('div');
  panel.id = PANEL;
  title.setAttribute('aria-controls', PANEL);
  label.role = 'status';
  label.ariaLive = 'polite';
  for (const element of [bar, ...buttons.querySelectorAll('button')]) element.removeAttribute('style');
  panel.append(label, buttons);
  menu.append(title, panel);
  bar.replaceChildren(menu);
  bar.dataset.tivoraDesktopMenu = '';

  function paint(): void {
    const offline =
      document.documentElement.dataset.tivoraOffline === 'true' || /^\s*OFFLINE\b/.test(label.textContent);
    title.textContent = offline ? 'Menü · Offline' : 'Menü';
    title.title = offline
      ? 'Menü · Offline, nur gespeicherte Daten lesen'
      : 'Menü für Offlinezugang und App-Einstellungen';
    bar.dataset.offline = String(offline);
  }
  function place(): void {
    if (!menu.open) return;
    panel.style.translate = '';
    panel.style.maxHeight = `${windowSize().height - boxOf(title).bottom - BELOW}px`;
    const { left, right } = boxOf(panel);
    const over = Math.max(0, right - (windowSize().width - MARGIN));
    panel.style.translate = `${Math.max(MARGIN - left, -over)}px`;
  }
  paint();
  new MutationObserver(paint).observe(label, { childList: true, characterData: true, subtree: true });
  menu.addEventListener('toggle', place);
  window.addEventListener('resize', place);
  menu.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape' || !menu.open) return;
    event.stopPropagation();
    menu.open = false;
    title.focus();
  });
  const leave = (next: EventTarget | null) => {
    if (!bar.contains(next as Node | null)) menu.open = false;
  };
  document.addEventListener('pointerdown', ({ target }) => leave(target), true);
  menu.addEventListener('focusout', ({ relatedTarget }) => relatedTarget && leave(relatedTarget));
}

/** Puts the bar into the header, and tells whether it stands there. */
function install(): boolean {
  const bar = document.getElementById(BAR);
  if (!bar) return false;
  const isNew = bar.dataset.tivoraDesktopMenu === undefined;
  const parts = isNew ? partsOf(bar) : undefined;
  if (isNew && !parts) return false;
  if (parts) upgrade(parts);
  const host = document.querySelector('.console .top .aids') ?? document.querySelector('.console .top');
  const buttons = bar.querySelector('span');
  for (const design of document.querySelectorAll<HTMLElement>('.brand-theme-toggle:not(.site-theme-toggle)')) {
    if (!design.closest('.top') && getComputedStyle(design).position === 'fixed') buttons?.append(design);
  }
  if (host && bar.parentElement !== host) host.append(bar);
  bar.dataset.header = String(host !== null);
  document.documentElement.dataset.tivoraDesktopMenu = '';
  return host !== null;
}

export function openDesktopMenu(): void {
  if (install()) return;
  const observer = new MutationObserver(() => {
    if (install()) observer.disconnect();
  });
  observer.observe(document.documentElement, { childList: true, subtree: true });
}
