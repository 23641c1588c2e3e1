// "Alle Chats": one public chat that joins everybody, whatever page they look at.
import { html, type TemplateResult } from 'lit-html';
import type { AppState } from '../../../shared/app-state.ts';
import { TEXT_LENGTH } from '../../../shared/chat/chat-protocol.ts';
import { GLOBAL_ROOM } from '../../../shared/chat/global-room.ts';
import { count } from '../../../shared/page/kit/count.ts';
import { enterToSend } from '../../../shared/page/kit/enter-to-send.ts';
import { icon } from '../../../shared/page/kit/icon.ts';
import { toast } from '../../../shared/page/kit/toast.ts';
import { request } from '../bridge.ts';
import { drafts } from '../drafts/drafts.ts';
import { t, tAny } from '../i18n/runtime.ts';
import { appState } from '../state.ts';
import { createChatDrafts } from './chat-drafts.ts';
import type { Guests } from './guests.ts';
import { createKeptText } from './kept-text.ts';
import { createMessageList } from './message-list.ts';

export interface CommunityChat {
  draw(state: AppState): TemplateResult;
  settle(): void;
}

/** Opens the chat, and tells how much is new in it. */
export function communityButton({ globalChat: { unread } }: AppState, open: () => void): TemplateResult {
  const news = unread ? t('{count} neu', { count: count(unread) }) : '';
  const name = [t('Alle Chats'), news].filter(Boolean).join(' · ');
  return html`<button type="button" class="btn small community-chat ${unread ? 'unread-mark' : ''}" aria-label=${name}
    title=${t('Ein gemeinsamer öffentlicher Chat für alle verbundenen Mitglieder und Gäste')}
    @click=${open}>${icon('chat', 's')}${t('Alle Chats')}${news ? html`<em> · ${news}</em>` : ''}</button>`;
}

export function createCommunityChat(guests: Guests, redraw: () => void): CommunityChat {
  const list = createMessageList('community-messages', () => t('Alle Chats'), guests);
  const kept = createChatDrafts(drafts, 'Alle Chats', () => 'global');
  const words = createKeptText('community-message', kept, redraw);
  words.enter(GLOBAL_ROOM);
  let sending = false;

  async function send(event: Event): Promise<void> {
    event.preventDefault();
    const { text } = words;
    if (sending || !text.trim()) return;
    const profile = appState()?.profileKey;
    words.focus();
    sending = true;
    redraw();
    const reply = await request('send-community-message', text).catch(() => undefined);
    sending = false;
    if (!reply?.ok) toast(tAny(reply?.error || t('Nachricht konnte nicht gesendet werden. Bitte Verbindung prüfen.')));
    else if (appState()?.profileKey === profile) words.sent(GLOBAL_ROOM, text);
    redraw();
  }

  return {
    draw({ globalChat, connected, paused, chatDisabled, selfId }) {
      const enabled = connected && !paused && !chatDisabled;
      const { messages } = globalChat;
      const placeholder = t('Eine Nachricht an die ganze Community …');
      return html`<header class="all-head">
          <span class="ava crew" aria-hidden="true">${icon('chat', 's')}</span>
          <h1>${t('Alle Chats')}</h1>
          <span class="people"><span class="dot ${connected ? 'on' : ''}"></span>${
            connected
              ? t('{count} verbunden', { count: count(globalChat.count) })
              : t('Verbindung wird wiederhergestellt …')
          }</span>
          <p class="cut">${t('Gemeinsam mit allen verbundenen Mitgliedern und Gästen · öffentlich')}</p>
        </header>
        <div class="empty start" ?hidden=${messages.length > 0}>
          ${icon('hello')}<p>${t('Sag Hallo – die ganze Community ist eingeladen.')}</p>
        </div>
        ${list.draw({ room: GLOBAL_ROOM, messages, selfId })}
        <form class="composer" @submit=${send}>
          <div class="box">
            <span class="ava to crew" aria-hidden="true">${icon('chat', 's')}</span>
            <textarea id="community-message" rows="2" maxlength=${TEXT_LENGTH} placeholder=${placeholder}
              aria-label=${t('Nachricht an alle')} ?disabled=${!enabled} @input=${words.typed} @keydown=${enterToSend}></textarea>
            <button class="btn soft" ?disabled=${!enabled || sending || !words.text.trim()}>${t('Senden')}</button>
          </div>
          <div class="under"><span></span></div>
        </form>`;
    },
    settle() {
      words.settle();
      list.settle();
    },
  };
}
