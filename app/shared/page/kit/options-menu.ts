// A small menu at a button, for mouse and keyboard. One is open at a time.
import { html, render } from 'lit-html';
import { t } from '../../../desktop/ui/i18n/runtime.ts';
import { toast } from './toast.ts';

export interface MenuEntry {
  readonly label: string;
  run(): unknown;
}

const MARGIN = 8;
const GAP = 4;

let open: { readonly menu: HTMLElement; readonly button: HTMLElement } | undefined;

function close(): void {
  open?.menu.remove();
  if (open) open.button.ariaExpanded = 'false';
  open = undefined;
}

export function openMenu(button: HTMLElement, entries: readonly MenuEntry[]): void {
  close();
  const menu = document.createElement('div');
  open = { menu, button };
  menu.className = 'menu options-menu';
  menu.setAttribute('role', 'menu');
  menu.popover = 'auto';
  const choose = async ({ run }: MenuEntry) => {
    menu.hidePopover();
    try {
      await run();
    } catch (error) {
      toast((error instanceof Error && error.message) || t('Die Einstellung konnte nicht gespeichert werden.'));
    }
  };
  render(
    entries.map(
      (entry) =>
        html`<button type="button" role="menuitem" tabindex="-1" @click=${() => choose(entry)}>${entry.label}</button>`,
    ),
    menu,
  );
  menu.addEventListener('keydown', (event) => {
    // The focus goes back to the button, and from there on.
    if (event.key === 'Tab') return menu.hidePopover();
    const items = [...menu.querySelectorAll('button')];
    const at = items.indexOf(document.activeElement as HTMLButtonElement);
    const next = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: -1 }[event.key];
    if (next === undefined) return;
    event.preventDefault();
    items.at(next % items.length)?.focus();
  });
  menu.addEventListener('toggle', (event) => {
    // It comes late: the next menu may be open by now.
    if ((event as ToggleEvent).newState === 'closed' && open?.menu === menu) close();
  });
  document.body.append(menu);
  menu.showPopover();
  button.ariaExpanded = 'true';
  const { right, bottom } = button.getBoundingClientRect();
  const { width, height } = menu.getBoundingClientRect();
  const within = (value: number, room: number, size: number) =>
    `${Math.max(MARGIN, Math.min(value, room - size - MARGIN))}px`;
  menu.style.left = within(right - width, innerWidth, width);
  menu.style.top = within(bottom + GAP, innerHeight, height);
  menu.querySelector('button')?.focus();
}
