// Parts that several panels of the storage page need.
import { html, type TemplateResult } from 'lit-html';
import { fold } from '../blocks/panel.ts';
import { press } from '../blocks/press.ts';
import { isOnWeb } from '../host.ts';
import type { Page } from '../page.ts';

/** Names and values, a line for each pair. */
export const factList = (...rows: readonly (readonly [name: string, value: unknown])[]): TemplateResult =>
  html`<ul class="so-far">${rows.map(([name, value]) => html`<li><span>${name}: </span><b>${value}</b></li>`)}</ul>`;

/** A fold whose key leaves out figures: it stays open when its count changes. */
export const storageFold = (words: string, content: unknown): TemplateResult =>
  fold(`storage:${words.replaceAll(/\d+/g, '#')}`, words, content);

/** Opens the protected console. In the app's own window, settings and downloads are only there. */
export const openProtected = (page: Page, to: 'storage' | 'feature-center') =>
  press(page, () => page.call('protected', { page: to }));

/** Leads to the settings: on this console, or in the app's window on the protected one. */
export const openSettings = (page: Page) =>
  isOnWeb() ? () => page.go('feature-center') : openProtected(page, 'feature-center');

/** A link to the development page, in words that fit what has gone wrong; nothing for readers who may not go there. */
export const toDevelopment = (page: Page, words: string): TemplateResult | '' =>
  page.mayOpen('development')
    ? html`<a class="link" href="/control-room/#development" data-control-page="development">${words}</a>`
    : '';
