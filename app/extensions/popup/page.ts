// What the parts of the popup share: its elements, its texts, and the line that answers the user.

import { wordsOf } from '../../page/kit/label.ts';
import type { BrowserApi } from '../browser-api.ts';
import type { Build } from '../builds.ts';
import type { I18n } from '../i18n.ts';
import { FAILURES } from '../protocol.ts';
import type { WorkerRequest } from '../worker-requests.ts';

export function element<Kind extends HTMLElement>(id: string, kind: new () => Kind): Kind {
  const found = document.getElementById(id);
  if (!(found instanceof kind)) throw new Error(`The page has no ${id}`);
  return found;
}

/** A part that only one of the builds has. */
export const optional = (id: string): HTMLElement | null => document.getElementById(id);

export type Fields = Readonly<Record<string, unknown>>;

export interface Popup {
  readonly api: BrowserApi;
  readonly build: Build;
  readonly i18n: I18n;
  /** What the worker answers; it fails when nobody is there. */
  ask(request: WorkerRequest): Promise<Fields>;
  /** True when the worker did it. */
  done(request: WorkerRequest): Promise<boolean>;
  feedback(key: string): void;
  /** Shows what storage says now. */
  render(): Promise<void>;
}

/** What the user reads of a refusal. */
export const errorKey = ({ errorCode }: Fields): string => FAILURES.get(errorCode) ?? 'retry';

const ATTRIBUTES = ['title', 'aria-label', 'placeholder'];

/** Puts the texts of one language where the page names their keys. */
export function translate({ t, locale }: I18n): void {
  for (const node of document.querySelectorAll<HTMLElement>('[data-i18n]')) {
    const text = t(node.dataset.i18n ?? '');
    // The text's sign is drawn beside it.
    node.textContent = node.dataset.words === undefined ? text : wordsOf(text);
  }
  for (const name of ATTRIBUTES) {
    for (const node of document.querySelectorAll(`[data-i18n-${name}]`)) {
      node.setAttribute(name, t(node.getAttribute(`data-i18n-${name}`) ?? ''));
    }
  }
  document.documentElement.lang = locale();
  document.documentElement.dir = 'ltr';
}

/** Writes a text that changes with the state, and so is no longer the one that the page began with. */
export function write(node: HTMLElement, text: string): void {
  delete node.dataset.i18n;
  if (node.textContent !== text) node.textContent = text;
}
