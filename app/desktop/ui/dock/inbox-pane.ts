// The place of conversations: the chat with everybody, a personal one, or the way to either.
import { html, type TemplateResult } from 'lit-html';
import { icon } from '../../../page/kit/icon.ts';
import { t } from '../../../page/texts.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { workIn } from '../chat/chat-view.ts';
import { chatsOff } from '../chat/chats-off.ts';
import type { CommunityChat } from '../chat/community-chat.ts';

/** The personal conversation that is open in its pane. */
export interface OpenTalk {
  draw(): TemplateResult;
  settle(): void;
  /** There is nothing in it for its reader, as once a group has removed them. */
  isOver(): boolean;
}

/** The user turns to the personal side. */
export const talk = (): void => workIn('messages');

const talks = (content: TemplateResult) =>
  html`<div id="private-conversation" class="contents" @pointerdown=${talk} @focusin=${talk}>${content}</div>`;

const nothingOpen = (words: string, way: TemplateResult | '' = '') =>
  html`<div id="private-conversation" class="empty start">${icon('group')}
    <p class="inbox-placeholder">${words}</p>${way}</div>`;

export function inboxPane(
  state: AppState,
  community: CommunityChat,
  conversation: OpenTalk,
  openCommunity: () => void,
): TemplateResult {
  // While the chats are off, the pane's own window stays open and says why it is empty.
  if (state.chatDisabled) return nothingOpen(chatsOff());
  if (state.globalChat.open) return talks(community.draw(state));
  if (state.account && state.workspace.conversation) return talks(conversation.draw());
  return nothingOpen(
    t('Wähle rechts eine persönliche Unterhaltung, eine Gruppe oder „Alle Chats“.'),
    html`<button type="button" class="btn soft big" @click=${openCommunity}>${t('Alle Chats')}</button>`,
  );
}
