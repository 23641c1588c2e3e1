// What scripts outside this app find as `TivoraContentActions`, with exactly these members.
import { nothing, render } from 'lit-html';
import type { ChatMessage } from '../../../shared/chat/chat-protocol.ts';
import { closeContentMenu, contentMenu, messageMenu } from './content-menu.ts';
import { CONTENT_KINDS, type ContentKind, type ContentTarget } from './content-target.ts';
import { copyPublicLink, sharePublicly } from './public-link.ts';
import { openReport, openUserReport, reasons } from './report-form.ts';

/** Puts a menu at an element of another script. In one that the app draws, the next drawing would remove it. */
function put(host: HTMLElement | undefined, menu: () => ReturnType<typeof contentMenu>): HTMLElement | undefined {
  const content = host ? menu() : nothing;
  if (!host || content === nothing) return undefined;
  const known = host.querySelector<HTMLElement>(':scope > .content-actions');
  if (known) return known;
  const holder = document.createElement('span');
  holder.className = 'content-actions in-corner';
  render(content, holder);
  host.append(holder);
  // The menu stands in the host's upper corner.
  if (getComputedStyle(host).position === 'static') host.style.position = 'relative';
  return holder;
}

export const TivoraContentActions = Object.freeze({
  decorate: (host?: HTMLElement, target?: ContentTarget) => (target ? put(host, () => contentMenu(target)) : undefined),
  publicMessage: (host: HTMLElement, message: ChatMessage) => put(host, () => messageMenu(message)),
  share: sharePublicly,
  copy: copyPublicLink,
  report: (kind: ContentKind, id: string) => openReport(kind, id).element,
  reportUser: (id: string) => openUserReport(id).element,
  close: closeContentMenu,
  kinds: Object.freeze([...CONTENT_KINDS]),
  reasons: Object.freeze(reasons().map((pair) => Object.freeze(pair))),
});
