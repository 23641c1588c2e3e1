// "Alle Chats": one public chat that joins everybody, whatever page they look at.

import { html, type TemplateResult } from 'lit-html';
import { createComposer } from '../../../page/kit/composer.ts';
import { count } from '../../../page/kit/count.ts';
import { icon } from '../../../page/kit/icon.ts';
import { createMessageList } from '../../../page/kit/message-list.ts';
import { crew } from '../../../page/kit/person.ts';
import { empty } from '../../../page/kit/states.ts';
import { t } from '../../../page/texts.ts';
import { home } from '../../../shared/addresses/home.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { TEXT_LENGTH } from '../../../shared/chat/chat-protocol.ts';
import { GLOBAL_ROOM } from '../../../shared/chat/global-room.ts';
import { standingIn } from '../../../shared/workspace/standing-words.ts';
import { drafts } from '../ground/drafts.ts';
import { appState } from '../ground/state.ts';
import { isUnsent, unsentMark } from '../ground/tell-unsent.ts';
import { takePictures } from '../writing/chat-pictures.ts';
import { checkSharedFocus } from '../writing/linked-message.ts';
import { linksInList } from '../writing/media-links.ts';
import { createChatDrafts } from './chat-drafts.ts';
import type { Guests } from './guests.ts';
import { delivered } from './talk-requests.ts';

export interface CommunityChat {
  draw(state: AppState): TemplateResult;
  settle(): void;
  /** Puts the cursor into the composer, as soon as there is one. */
  write(): void;
}

/** Opens the chat, and tells how much is new in it. */
export function communityButton({ globalChat: { unread } }: AppState, open: () => void): TemplateResult {
  const news = unread ? t('{count} neu', { count: count(unread) }) : '';
  const unsent = isUnsent('global') ? t('Nicht gesendet') : '';
  const name = [t('Alle Chats'), news, unsent].filter(Boolean).join(' · ');
  return html`<button type="button" class="btn small community-chat ${unread ? 'unread-mark' : ''}" aria-label=${name}
    title=${t('Ein gemeinsamer öffentlicher Chat für alle verbundenen Mitglieder und Gäste')}
    @click=${open}>${icon('chat', 's')}${t('Alle Chats')}${news ? html`<em> · ${news}</em>` : ''}${unsentMark('global')}</button>`;
}

export function createCommunityChat(guests: Guests, redraw: () => void): CommunityChat {
  const list = createMessageList({
    id: 'community-messages',
    label: () => t('Alle Chats'),
    ...guests.inList,
    ...linksInList,
    redraw,
  });
  const chats = createChatDrafts(drafts, 'Alle Chats', () => 'global');
  const composer = createComposer({
    id: 'community-message',
    length: TEXT_LENGTH,
    drafts: chats,
    send: (words, room) =>
      delivered('send-community-message', {
        text: words.text,
        requestId: words.id,
        draft: chats.of(room, words),
      }),
    standing: () => standingIn(appState()?.globalChat.messages, guests.inList.isOwn),
    redraw,
  });
  composer.enter(GLOBAL_ROOM);
  const takesPictures = takePictures(
    'community-message',
    () => home.url,
    () => 'global',
  );

  return {
    draw({ globalChat, connected, paused, chatDisabled }) {
      const { messages } = globalChat;
      // The participants come together with what was said.
      const heard = connected && globalChat.count > 0;
      const [together, open] = t('Gemeinsam mit allen verbundenen Mitgliedern und Gästen · öffentlich').split(' · ');
      const silent = !messages.length && (heard || !connected);
      return html`<header class="all-head">
          ${crew('chat')}
          <h1>${t('Alle Chats')}</h1>
          <span class="people"><span class="dot ${connected && !paused ? 'on' : ''}"></span>${
            paused
              ? t('Pausiert')
              : connected
                ? t('{count} verbunden', { count: count(globalChat.count) })
                : t('Verbindung wird wiederhergestellt …')
          }</span>
          <p><span>${together} · </span>${open}</p>
        </header>
        ${silent ? empty({ className: 'start', sign: 'hello', text: t('Sag Hallo – die ganze Community ist eingeladen.') }) : ''}
        ${list.draw({ place: GLOBAL_ROOM, messages, revision: guests.revision })}
        ${composer.draw({
          to: crew('chat', 'to'),
          label: t('Nachricht an alle'),
          placeholder: t('Eine Nachricht an die ganze Community …'),
          enabled: connected && !paused && !chatDisabled,
          button: t('Senden'),
        })}`;
    },
    settle() {
      composer.settle();
      takesPictures();
      list.settle();
      checkSharedFocus();
    },
    write: () => composer.write(),
  };
}
