// The window's personal side: all conversations, or what others want from the member, and the ways to everybody else.
import { html, type TemplateResult } from 'lit-html';
import { icon } from '../../../page/kit/icon.ts';
import { unreadMark } from '../../../page/kit/unread.ts';
import { t } from '../../../page/texts.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { communityButton } from '../chat/community-chat.ts';
import { openChatSettings, openFriends } from '../ground/dialogues.ts';
import { requestOrTell } from '../ground/request-or-tell.ts';
import { stillWaiting } from '../ground/still-waiting.ts';
import type { ConversationList } from './conversation-list.ts';
import { createInboxNews } from './inbox-news.ts';

export interface InboxSide {
  /** Begins with the list of all conversations. */
  begin(): void;
  /** Turns to the list of what others want from the member. */
  showNews(): void;
  /** To be called when there is news. */
  refresh(): void;
  draw(state: AppState, ways: { readonly hide: unknown; openCommunity(): void }): TemplateResult;
}

/** How many messages, invitations, friendships and comments on the own profile are unread. */
export const newsOfPeople = ({ layers: { unread, unreadInLayers } }: AppState): number => unread - unreadInLayers;

/** Whether a main button is in view already: an empty window, a new room and a Second Layer have their own. */
const hasMain = ({ messages, workspace }: AppState) => !messages.length || workspace.slots?.includes('layer');
const guestInvitation = (state: AppState) => html`<section class="empty">
  <h2>${t('Deine Community wartet.')}</h2>
  <p>${t('Melde dich mit deinem Tivora-Konto an. Deine Unterhaltungen und Beiträge sind dann auch auf anderen Geräten verfügbar.')}</p>
  <button type="button" class="btn ${hasMain(state) ? 'soft' : 'main'} big"
    @click=${() => requestOrTell('open-account', undefined)}>${t('Anmelden / Konto erstellen')}</button>
</section>`;

export function createInboxSide({
  list,
  open,
  redraw,
}: {
  readonly list: ConversationList;
  open(conversation: string): void;
  redraw(): void;
}): InboxSide {
  let shownSide: 'list' | 'news' = 'list';
  const news = createInboxNews({
    redraw,
    signal: new AbortController().signal,
    async openConversation(id) {
      show('list');
      const waits = stillWaiting();
      const item = await list.find(id);
      if (!waits()) return;
      if (item?.status === 'active') open(id);
      else list.reveal(id);
    },
  });
  function show(next: typeof shownSide): void {
    shownSide = next;
    if (shownSide === 'news') news.reload();
    else void list.refresh();
    redraw();
  }
  const entry = (key: typeof shownSide, name: string, unread = 0) =>
    html`<button type="button" aria-current=${shownSide === key ? 'true' : 'false'} title=${name} @click=${() => show(key)}><span class="cut">${name}</span>${unreadMark(unread)}</button>`;

  return {
    begin() {
      shownSide = 'list';
    },
    showNews: () => show('news'),
    refresh() {
      if (shownSide === 'news') news.refresh();
    },
    draw(state, { hide, openCommunity }) {
      const isMember = Boolean(state.account);
      return html`<header>
          <span class="eyebrow">${t('Deine Unterhaltungen')}</span>
          <h1>${t('Persönlich & Gruppen')}</h1>
          ${isMember ? html`<button type="button" class="btn small quiet friends" @click=${() => openFriends()}>${t('Freunde')}</button>` : ''}
          ${hide}
          ${isMember ? html`<p>${t('Persönliche Unterhaltungen bleiben unabhängig von einer Webseite erreichbar.')}</p>` : ''}
        </header>
        ${
          isMember
            ? html`<nav class="lines" aria-label=${t('Persönliche Chats')}>
                ${entry('list', t('Unterhaltungen'))}${entry('news', t('Nachrichten & Einladungen'), newsOfPeople(state))}</nav>
              <div class="conversations listed">${shownSide === 'news' ? news.draw() : list.draw(state.workspace.conversation)}</div>`
            : html`<div class="conversations">${guestInvitation(state)}</div>`
        }
        <footer class="inbox-footer">${communityButton(state, openCommunity)}
          <button type="button" class="btn icon" title=${t('Chat-Einstellungen')} aria-label=${t('Chat-Einstellungen')}
            @click=${openChatSettings}>${icon('gear')}</button></footer>`;
    },
  };
}
