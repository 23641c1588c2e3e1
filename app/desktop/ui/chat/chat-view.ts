// The chat of a page: its name, its two rooms, what people write, and the composer.
import { html, type TemplateResult } from 'lit-html';
import { format } from '../../../shared/addresses/site-presentation.ts';
import type { AppState, ListedRoom } from '../../../shared/app-state.ts';
import { count, unreadWords } from '../../../shared/page/kit/count.ts';
import { bareAddress, mark, placed } from '../../../shared/page/kit/place.ts';
import { request } from '../bridge.ts';
import { drafts } from '../drafts/drafts.ts';
import { t } from '../i18n/runtime.ts';
import { notices } from '../main/notices.ts';
import { requestOrTell } from '../request-or-tell.ts';
import { appState } from '../state.ts';
import { createChatDrafts } from './chat-drafts.ts';
import { createComposer } from './composer.ts';
import type { Guests } from './guests.ts';
import { createMessageList } from './message-list.ts';
import { openParticipants } from './participants.ts';
import { describe, type ShownChat, sourceLine } from './scope-texts.ts';

export interface ChatView {
  /** Before drawing: the composer follows a change of room. */
  take(state: AppState): void;
  draw(state: AppState, chat: ShownChat): TemplateResult;
  /** After drawing. */
  settle(): void;
  /** A draft of another room waits to be sent. */
  hasDrafts(): boolean;
}

export function createChatView(guests: Guests, redraw: () => void): ChatView {
  const roomDrafts = createChatDrafts(drafts, 'Webseiten-Chat', (room) => `chat:${room}`);
  const composer = createComposer(roomDrafts, redraw);
  const list = createMessageList('messages', () => t('Chat-Nachrichten'), guests);
  /** Rooms in which the user has already said something. */
  const greeted = new Set<string>();
  let shownRoom = '';
  let entered = '';

  window.addEventListener('tivora-save-drafts', composer.save);

  /** A narrow pane has room for the number only. */
  const online = (room: ListedRoom | undefined, connected: boolean) => {
    if (!connected) return html`<span class="w">${t('offline')}</span>`;
    const people = count(room?.count ?? 0);
    const [before, after] = t('{count} online', { count: people }).split(people);
    return html`<span class="w">${before}</span>${people}<span class="w">${after}</span>`;
  };

  function scopeButton(
    scope: 'page' | 'site',
    {
      room,
      target,
      title,
      connected,
      restricted,
    }: {
      room: ListedRoom;
      target: ListedRoom | undefined;
      title: string;
      connected: boolean;
      restricted: boolean;
    },
  ): TemplateResult {
    const unread = target?.unread ?? 0;
    const words = unreadWords(unread);
    const press = ({ target: pressed }: Event) => {
      const onCount = (pressed as Element).closest(`#scope-${scope}-info`);
      if (onCount && target) void openParticipants(target.id);
      else void requestOrTell('chat-scope', scope);
    };
    return html`<button type="button" id="scope-${scope}" aria-pressed=${room.scope === scope} title=${title}
      ?disabled=${restricted} @click=${press}>
      ${scope === 'page' ? t('Unterseite') : t('Gesamtchat')}
      <small id="scope-${scope}-info">${restricted ? '' : online(target, connected)}</small>
      <span id="scope-${scope}-unread" class="unread" title=${words} ?hidden=${!unread}
        ><span aria-hidden="true">${count(unread)}</span><span class="sr">${words}</span></span>
    </button>`;
  }

  const empty = (room: ListedRoom) => html`<div class="empty start">
    <svg class="scene" width="156" height="116" viewBox="0 0 156 116" aria-hidden="true"><use href="#scene-start"></use></svg>
    <h2>${t('Jedes Gespräch beginnt mit einem Hallo.')}</h2>
    <p>${
      room.scope === 'site'
        ? t('Hier erreichst du Besucher aller Unterseiten von {host}.', { host: room.host })
        : t(
            'Dieser Chat gehört nur zu dieser Unterseite. Im Gesamtchat erreichst du auch Besucher anderer Unterseiten.',
          )
    }</p>
  </div>`;

  return {
    take({ selected, messages, selfId }) {
      shownRoom = selected ?? '';
      if (messages.some(({ sender }) => sender === selfId)) greeted.add(shownRoom);
    },
    draw(state, chat) {
      const { connected, messages, selfId, chatDisabled } = state;
      const { room, page, site } = chat;
      const { name, fullAddress, restricted } = format(room.url, room.title);
      const closed = t('Geschützter Bereich · Second Layer und Chats bleiben hier deaktiviert.');
      const title = restricted ? closed : describe(chat, connected);
      const shown = restricted ? [] : messages;
      const scope = { room, title, connected, restricted };
      return html`<section id="chat" class="chat" @pointerdown=${use} @focusin=${use}>
        <header class="chat-head placed" ${placed(room.host)}>
          <span id="site-avatar" class="contents">${mark(room.host, 'l here')}</span>
          <h1 id="chat-title" class="cut" title=${restricted ? closed : `${title} · ${sourceLine(room)}`}>
            ${name === 'Webseite' ? t('Webseite') : name}
          </h1>
          <button type="button" id="room-people" class="people" title=${t('Teilnehmer dieses Chats anzeigen')}
            ?disabled=${restricted} @click=${() => openParticipants(room.id)}>
            <span class="dot ${connected ? 'on' : ''}"></span>
            <span id="online-count">${restricted ? '' : online(room, connected)}</span>
          </button>
          <div class="row2">
            <button type="button" id="page-url" class="link addr cut" title=${fullAddress} aria-label=${fullAddress}
              ?disabled=${restricted} @click=${() => request('open-in-browser')}>${bareAddress(fullAddress)}</button>
            <span class="grow"></span>
            <button type="button" id="second-layer-open" hidden></button>
            <button type="button" id="chat-favorite" hidden></button>
          </div>
        </header>
        <div class="lines scope" role="group" aria-label=${t('Chatbereich wählen')}>
          ${scopeButton('page', { ...scope, target: page })} ${scopeButton('site', { ...scope, target: site })}
        </div>
        ${notices(state)} ${shown.length || restricted ? '' : empty(room)}
        ${list.draw({ room: room.id, messages: shown, selfId })}
        ${composer.draw(chat, {
          enabled: connected && !chatDisabled && !restricted,
          first: !greeted.has(room.id) && connected,
        })}
      </section>`;
    },
    settle() {
      if (entered !== shownRoom) {
        entered = shownRoom;
        composer.enter(shownRoom);
        redraw();
      }
      composer.settle();
      list.settle();
    },
    hasDrafts() {
      const { rooms = [], selected } = appState() ?? {};
      return rooms.some(({ id }) => id !== selected && roomDrafts.text(id).trim());
    },
  };
}

/** The side in which the user works; the main process marks its chats as read. */
const use = () => workIn('websites');

export function workIn(side: 'websites' | 'messages'): void {
  if (appState()?.mainView !== side) void request('main-view', side).catch(() => {});
}
