// What the parts of the popup share: its elements, its texts, and the line that answers the user.
import type { BrowserApi } from '../browser-api.ts';
import type { Build } from '../builds.ts';
import type { I18n } from '../i18n.ts';
import type { WorkerRequest } from '../worker-requests.ts';

export function element<Kind extends HTMLElement>(id: string, kind: new () => Kind): Kind {
  const found = document.getElementById(id);
  if (!(found instanceof kind)) throw new Error(`The page has no ${id}`);
  return found;
}

/** A part that only one of the builds has. */
export const optional = (id: string): HTMLElement | null => document.getElementById(id);

export interface Popup {
  readonly api: BrowserApi;
  readonly build: Build;
  readonly i18n: I18n;
  /** True when the worker did it. */
  ask(request: WorkerRequest): Promise<boolean>;
  feedback(key: string): void;
  /** Shows what storage says now. */
  render(): Promise<void>;
}

const ATTRIBUTES = ['title', 'aria-label', 'placeholder'];

/** Puts the texts of one language where the page names their keys. */
export function translate({ t, locale }: I18n): void {
  for (const node of document.querySelectorAll<HTMLElement>('[data-i18n]'))
    node.textContent = t(node.dataset.i18n ?? '');
  for (const name of ATTRIBUTES) {
    for (const node of document.querySelectorAll(`[data-i18n-${name}]`)) {
      node.setAttribute(name, t(node.getAttribute(`data-i18n-${name}`) ?? ''));
    }
  }
  document.documentElement.lang = locale();
  document.documentElement.dir = 'ltr';
}

/** A text that changes with the state, and so is no longer the one that the page began with. */
export function write(node: HTMLElement, text: string): void {
  delete node.dataset.i18n;
  if (node.textContent !== text) node.textContent = text;
}
