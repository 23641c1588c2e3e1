// A menu at a button, for mouse and keyboard. One is open at a time; the button closes it again.
//   openMenu(button, [{ label, sign, run }, 'line', { label, sign: 'trash', danger: true, run }])
//   { label, checked: true, run }   has a tick
//   openMenu(button, entries, t('Beitragsaktionen'))   is called otherwise than its button
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { t } from '../texts.ts';
import { failureText } from './failure.ts';
import { floatAt } from './floating.ts';
import { icon } from './icon.ts';
import { ignoreSecondClick } from './ignore-double-click.ts';
import { toast } from './toast.ts';

export interface MenuEntry {
  readonly label: string;
  readonly sign?: string;
  /** The entry deletes, leaves or blocks something. */
  readonly danger?: boolean;
  /** Whether it is on, for what can be on or off. */
  readonly checked?: boolean;
  readonly disabled?: boolean;
  run(): unknown;
}
export type MenuEntries = readonly (MenuEntry | 'line')[];

let open: { readonly menu: HTMLElement; readonly button: HTMLElement } | undefined;

function close(): void {
  open?.menu.remove();
  if (open) open.button.ariaExpanded = 'false';
  open = undefined;
}

/** Closes the menu only when it belongs to this button. */
export function closeMenuAt(button: HTMLElement): void {
  if (open?.button === button) close();
}

/** The rows of a menu. Cards use them, too: there they are plain buttons. */
export const menuRows = (
  entries: MenuEntries,
  choose: (entry: MenuEntry) => unknown,
  inMenu = false,
): TemplateResult[] =>
  entries.map((entry) => {
    if (entry === 'line') return html`<hr>`;
    const { label, sign, danger, checked, disabled = false } = entry;
    const role = checked === undefined ? 'menuitem' : 'menuitemcheckbox';
    const mark = checked === undefined ? sign : checked ? 'check' : '';
    return html`<button type="button" class=${danger ? 'bad' : ''} role=${inMenu ? role : nothing}
      tabindex=${inMenu ? -1 : nothing} aria-checked=${(inMenu ? checked : undefined) ?? nothing}
      aria-pressed=${(inMenu ? undefined : checked) ?? nothing} ?disabled=${disabled}
      @click=${() => choose(entry)}>${mark === undefined ? nothing : mark ? icon(mark) : html`<span class="i"></span>`}${label}</button>`;
  });

export function openMenu(button: HTMLElement, entries: MenuEntries, label?: string): void {
  const again = open?.button === button;
  close();
  if (again) return;
  const menu = document.createElement('div');
  open = { menu, button };
  menu.className = 'menu';
  menu.role = 'menu';
  menu.ariaLabel = label ?? button.ariaLabel ?? button.textContent.trim();
  menu.popover = 'auto';
  const choose = async ({ run }: MenuEntry) => {
    menu.hidePopover();
    // What the entry runs may open the next menu at the same button.
    close();
    try {
      await run();
    } catch (error) {
      toast(failureText(error, t('Die Einstellung konnte nicht gespeichert werden.')), {
        tone: 'bad',
      });
    }
  };
  render(menuRows(entries, choose, true), menu);
  menu.addEventListener('keydown', (event) => {
    // The menu closes: the focus goes back to the button, and from there on.
    if (event.key === 'Tab') return menu.hidePopover();
    const items = [...menu.querySelectorAll<HTMLElement>('button:enabled')];
    const at = items.indexOf(document.activeElement as HTMLElement);
    const next = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: -1 }[event.key];
    if (next === undefined) return;
    event.preventDefault();
    items.at(next % items.length)?.focus();
  });
  menu.addEventListener('toggle', (event) => {
    // The event comes late: the next menu may be open by now.
    if (event.newState === 'closed' && open?.menu === menu) close();
  });
  // A press on the button is no press beside the menu: that would close it, and the click open it anew.
  if (button instanceof HTMLButtonElement) {
    button.popoverTargetElement = menu;
    button.popoverTargetAction = 'show';
  }
  floatAt(menu, button, { end: true });
  // Anyone who clicks twice wants the menu open.
  ignoreSecondClick();
  button.ariaExpanded = 'true';
  menu.querySelector<HTMLElement>('button:enabled')?.focus();
}
