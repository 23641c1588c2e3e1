import { html, type TemplateResult } from 'lit-html';
import { count, unreadWords } from './count.ts';

/** A badge, and what it says to anyone who only hears it. */
export const unreadMark = (value: number): TemplateResult | '' =>
  value
    ? html`<span class="unread" title=${unreadWords(value)}><span aria-hidden="true">${count(value)}</span><span class="sr">${unreadWords(value)}</span></span>`
    : '';
