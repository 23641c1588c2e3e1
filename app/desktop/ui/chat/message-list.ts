// The messages of a room. Drawn anew only when one of them changed; who reads further up stays there.
import { html, type TemplateResult } from 'lit-html';
import { guard } from 'lit-html/directives/guard.js';
import { repeat } from 'lit-html/directives/repeat.js';
import type { ChatMessage } from '../../../shared/chat/chat-protocol.ts';
import { linkedText } from '../../../shared/page/kit/linked-text.ts';
import { locale, t } from '../i18n/runtime.ts';
import { requestOrTell } from '../request-or-tell.ts';
import type { Guests } from './guests.ts';

/** Pixels from the end that still count as being there. */
const AT_END = 100;
/** More at once are read out by nobody: a room's history, or an hour of sleep. */
const SPOKEN = 5;
/** Within this time, one person's next message needs no new heading. */
const SAME_BREATH = 300_000;

let time: Intl.DateTimeFormat | undefined;
const clockTime = (at: number): string => {
  time ??= new Intl.DateTimeFormat(locale(), { hour: '2-digit', minute: '2-digit' });
  return time.format(at);
};

function initials(name: string): string {
  const [first = '', second] = name
    .trim()
    .split(/\s+/)
    .map((word) => Array.from(word));
  return ((first[0] ?? '') + (second ? (second[0] ?? '') : (first[1] ?? ''))).toUpperCase();
}

const face = ({ accountId, name }: ChatMessage): TemplateResult =>
  accountId
    ? html`<span class="ava" aria-hidden="true">${initials(name)}</span>`
    : html`<span class="ava guest" aria-hidden="true">${Array.from(name)[0]?.toUpperCase()}</span>`;

/** In the user's own browser. */
const openLink = (address: string) => void requestOrTell('open-link', address);
const words = (text: string) => linkedText(text, openLink);

function row(message: ChatMessage, before: ChatMessage | undefined, selfId: string, guests: Guests): TemplateResult {
  const { id, sender, name, text, at } = message;
  const clock = clockTime(at);
  if (sender === selfId) {
    return html`<li class="msg own" data-share-id=${id}>
      <span class="sr">${t('Du')}</span><time>${clock}</time><p>${words(text)}</p>
    </li>`;
  }
  if (before?.sender === sender && before.name === name && at - before.at < SAME_BREATH) {
    return html`<li class="msg more" data-share-id=${id}>
      <span class="sr">${name} ${clock}</span><p>${words(text)}</p>
    </li>`;
  }
  return html`<li class="msg" data-share-id=${id}>
    ${face(message)}<div class="by">${guests.name(message)}<time>${clock}</time></div><p>${words(text)}</p>
  </li>`;
}

export interface ShownMessages {
  readonly room: string;
  readonly messages: readonly ChatMessage[];
  readonly selfId: string;
}

export interface MessageList {
  draw(shown: ShownMessages): TemplateResult;
  /** After the page is drawn: brings the end into view where the reader was there. */
  settle(): void;
}

/** `log` is the id of the element that scrolls, `name` what it is called. */
export function createMessageList(log: string, name: () => string, guests: Guests): MessageList {
  let signature = '';
  let room = '';
  let follow = false;
  let spoken = false;
  let known: ReadonlySet<string> = new Set();
  return {
    draw({ room: shown, messages, selfId }) {
      const next = JSON.stringify([shown, selfId, guests.revision, messages]);
      if (next !== signature) {
        const element = document.getElementById(log);
        const own = messages.at(-1)?.sender === selfId;
        // The list runs from its end upwards: its scroll position there is 0, above it negative.
        follow = room !== shown || own || (element?.scrollTop ?? 0) > -AT_END;
        spoken = room === shown && messages.filter(({ id }) => !known.has(id)).length <= SPOKEN;
        known = new Set(messages.map(({ id }) => id));
        room = shown;
        signature = next;
      }
      const rows = guard([signature], () => {
        const seen = messages.filter((message) => !guests.hidden(message));
        return repeat(
          seen,
          ({ id }) => id,
          (message, index) => row(message, seen[index - 1], selfId, guests),
        );
      });
      // Also an empty one stays: the first message is heard only in a log that is there before it.
      const blank = !messages.length;
      return html`<div id=${log} class="log ${blank ? 'blank' : ''}" role="log" tabindex=${blank ? -1 : 0}
        aria-label=${name()} aria-live=${spoken ? 'polite' : 'off'}><ol>${rows}</ol></div>`;
    },
    settle() {
      const element = document.getElementById(log);
      if (!element) return;
      if (follow) element.scrollTop = 0;
      follow = false;
    },
  };
}
