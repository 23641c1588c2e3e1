// What scripts outside this app find as `TivoraContentActions`, with exactly these members.
import { nothing, render } from 'lit-html';
import type { ChatMessage } from '../../../shared/chat/chat-protocol.ts';
import { closeContentMenu, contentMenu, messageMenu } from './content-menu.ts';
import { CONTENT_KINDS, type ContentTarget } from './content-target.ts';
import { copyPublicLink, sharePublicly } from './public-link.ts';
import { openReport, openUserReport, reasons } from './report-form.ts';

/** What the app draws itself has the menu in its own template: this would be lost with the next drawing. */
function put(host: HTMLElement | undefined, menu: () => ReturnType<typeof contentMenu>): HTMLElement | undefined {
  if (!host) return undefined;
  const known = host.querySelector<HTMLElement>(':scope > .content-actions');
  if (known) return known;
  const content = menu();
  if (content === nothing) return undefined;
  const holder = document.createElement('span');
  holder.className = 'content-actions';
  render(content, holder);
  host.append(holder);
  // It stands in its upper corner.
  if (getComputedStyle(host).position === 'static') host.style.position = 'relative';
  return holder;
}

export const TivoraContentActions = Object.freeze({
  decorate: (host?: HTMLElement, target?: ContentTarget) => (target ? put(host, () => contentMenu(target)) : undefined),
  publicMessage: (host: HTMLElement, message: ChatMessage) => put(host, () => messageMenu(message)),
  share: sharePublicly,
  copy: copyPublicLink,
  report: openReport,
  reportUser: openUserReport,
  close: closeContentMenu,
  kinds: Object.freeze([...CONTENT_KINDS]),
  reasons: Object.freeze(reasons().map((pair) => Object.freeze(pair))),
});
