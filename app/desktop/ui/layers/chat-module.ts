// The website chat of the page, on the board of its Second Layer: the same rooms as beside it.
import { html, nothing } from 'lit-html';
import { choices } from '../../../page/kit/choices.ts';
import { createComposer } from '../../../page/kit/composer.ts';
import { count } from '../../../page/kit/count.ts';
import { createMessageList } from '../../../page/kit/message-list.ts';
import { mark } from '../../../page/kit/place.ts';
import { unreadMark } from '../../../page/kit/unread.ts';
import { t, tAny } from '../../../page/texts.ts';
import { TEXT_LENGTH } from '../../../shared/chat/chat-protocol.ts';
import type { LayerChatState } from '../../../shared/layers/layer-state.ts';
import { standingIn } from '../../../shared/workspace/standing-words.ts';
import { createChatDrafts } from '../chat/chat-drafts.ts';
import { createGuests, type Guests } from '../chat/guests.ts';
import { talkElsewhere } from '../chat/scope-texts.ts';
import { request } from '../ground/bridge.ts';
import { drafts } from '../ground/drafts.ts';
import { appState } from '../ground/state.ts';
import { tellUnsent } from '../ground/tell-unsent.ts';
import { checkSharedFocus } from '../writing/linked-message.ts';
import { linksInList } from '../writing/media-links.ts';
import { watchChat } from './chat-in-view.ts';
import type { Contents } from './contents.ts';
import type { ViewContext } from './views.ts';

const NONE: LayerChatState['messages'] = [];

let guests: Guests | undefined;
let redrawShown = () => {};
/** The guests, made once for the page: they follow who is blocked for as long as it lives. */
export function pageGuests(): Guests {
  guests ??= createGuests(() => redrawShown());
  return guests;
}

/** Whether the window around this frame shows the same chat in a pane of its own. */
function isHeardAround(room: string): boolean {
  const log = globalThis.frameElement ? window.parent.document.getElementById('messages') : null;
  return appState()?.selected === room && log?.checkVisibility() === true;
}

export function createChatModule({ layer, say, mayWrite, signal }: ViewContext, redraw: () => void): Contents {
  redrawShown = redraw;
  const guests = pageGuests();
  const chat = () => appState()?.layers.chat ?? undefined;

  const show = async (scope?: 'page' | 'site', since?: string) => {
    const { visible, newest } = inView.seen;
    const reply = await request('layer-chat', { visible, newest, scope, since }).catch(() => ({ ok: false }));
    if (!reply.ok && !signal.aborted) say(t('Bitte erneut versuchen.'), 'bad');
  };
  const inView = watchChat((seen) => show(undefined, seen.since), signal);

  const list = createMessageList({
    id: 'sl-live-messages',
    label: () => t('Webseiten-Chat'),
    ...guests.inList,
    ...linksInList,
    isHeardElsewhere: isHeardAround,
    redraw,
    signal,
  });
  const chats = createChatDrafts(
    drafts,
    'Webseiten-Chat',
    (room) => `layer-chat:${room}`,
    (room) => {
      const { page, site } = chat() ?? {};
      const scope = [page, site].find((place) => place?.id === room)?.scope;
      return scope && { url: layer.layer.url, scope };
    },
  );
  const composer = createComposer({
    id: 'sl-message',
    length: TEXT_LENGTH,
    drafts: chats,
    async send(words, room) {
      // Anyone who was writing when they began to read anonymously still has the field.
      if (appState()?.anonymous && !mayWrite()) return false;
      const message = { text: words.text, room, requestId: words.id, draft: chats.of(room, words) };
      const reply = await request('send-layer-message', message).catch(() => undefined);
      if (reply?.ok) return true;
      const reason = tAny(reply?.error || t('Bitte erneut versuchen.'));
      if (signal.aborted) tellUnsent({ key: message.draft.key, reason });
      else say(reason, 'bad');
      return false;
    },
    standing(room) {
      const now = chat();
      return standingIn(now?.[now.scope].id === room ? now.messages : [], guests.inList.isOwn);
    },
    redraw,
    signal,
  });

  /** The app may be connected all the same: its reader has paused, or hides on this page, and looks for the reason. */
  const whyNobody = () =>
    appState()?.connected
      ? t('Der Webseiten-Chat ist pausiert, unsichtbar oder gerade nicht verbunden.')
      : t('offline');

  const mayTalk = () => chat()?.connected === true && !appState()?.anonymous;

  function nothingYet({ scope, page, site }: LayerChatState) {
    const other = scope === 'page' ? site : page;
    const { text, go } = talkElsewhere(scope);
    return other.words
      ? html`<p class="note">${text} <button type="button" class="link" @click=${() => show(other.scope)}>${go}</button></p>`
      : mayTalk()
        ? html`<p class="note">${t('Sag Hallo.')}</p>`
        : nothing;
  }

  return {
    filled: true,
    get grown() {
      return Boolean(chat()?.messages.length);
    },
    news: 0,
    seen() {},
    takesFiles() {},
    refresh: async () => true,
    draw() {
      const now = chat();
      if (!now) return html`<p class="note">${t('Der Webseiten-Chat ist gerade nicht verbunden.')}</p>`;
      const { scope, connected } = now;
      const messages = guests.isSilent(now.messages) ? NONE : now.messages;
      const room = now[scope];
      composer.enter(room.id);
      const names = { page: t('Unterseite'), site: t('Gesamtchat') };
      return html`<div class="live-chat">
        ${choices<'page' | 'site'>({
          look: 'lines',
          label: t('Webseiten-Chat'),
          options: [
            { value: 'page', label: names.page },
            { value: 'site', label: html`${names.site}${unreadMark(now.siteUnread)}` },
          ],
          chosen: scope,
          choose: (scope) => show(scope),
        })}
        <p class="note">${names[scope]} · ${connected ? t('{count} online', { count: count(room.count) }) : whyNobody()}</p>
        ${list.draw({ place: room.id, messages, revision: guests.revision })}
        ${messages.length ? nothing : nothingYet(now)}
        ${composer.draw({
          to: mark(room.host, 'to'),
          host: room.host,
          label: t('Webseiten-Nachricht'),
          placeholder: t('Nachricht an den Webseiten-Chat'),
          enabled: mayTalk(),
        })}
        <p class="note">${t('Dieselbe Unterhaltung wie in deiner bisherigen App-Ansicht. Öffentlich und flüchtig; kein dauerhaftes Archiv.')}</p>
      </div>`;
    },
    settle() {
      composer.settle();
      list.settle();
      checkSharedFocus();
      inView.settle(document.getElementById('sl-live-messages') ?? undefined);
    },
  };
}
