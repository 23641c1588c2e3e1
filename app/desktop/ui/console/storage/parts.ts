// What several panels of the storage page are made of.
import { html, type TemplateResult } from 'lit-html';
import { fold } from '../blocks/panel.ts';
import { press } from '../blocks/press.ts';
import { isOnWeb } from '../host.ts';
import type { Page } from '../page.ts';

/** "What: how it is", one a line. */
export const factList = (...rows: readonly (readonly [name: string, value: unknown])[]): TemplateResult =>
  html`<ul class="so-far">${rows.map(([name, value]) => html`<li><span>${name}: </span><b>${value}</b></li>`)}</ul>`;

/** It stays open, also when its count changes. */
export const storageFold = (words: string, content: unknown): TemplateResult =>
  fold(`storage:${words.replaceAll(/\d+/g, '#')}`, words, content);

/** In the app's own window, what is set or downloaded there lies behind the protected one. */
export const openProtected = (page: Page, to: 'storage' | 'feature-center') =>
  press(page, () => page.call('protected', { page: to }));

/** A page of this console, or in the app's window the protected one. */
export const openSettings = (page: Page) =>
  isOnWeb() ? () => page.go('feature-center') : openProtected(page, 'feature-center');

/** In the words of those who come here after something went wrong; nothing where its reader can't go. */
export const toDevelopment = (page: Page, words: string): TemplateResult | '' =>
  page.mayOpen('development')
    ? html`<a class="link" href="/control-room/#development" data-control-page="development">${words}</a>`
    : '';
