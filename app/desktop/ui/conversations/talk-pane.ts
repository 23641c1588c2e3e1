// The open conversation in its pane: who is in it, what was said, and where one writes.

import { html, type TemplateResult } from 'lit-html';
import { type CursorWish, keepCursor, wishForCursor } from '../../../page/kit/cursor.ts';
import { tellFailure } from '../../../page/kit/failure.ts';
import { icon } from '../../../page/kit/icon.ts';
import { boxOf } from '../../../page/kit/lengths.ts';
import { createMessageList } from '../../../page/kit/message-list.ts';
import { crew } from '../../../page/kit/person.ts';
import { empty, failed, loading } from '../../../page/kit/states.ts';
import { toast } from '../../../page/kit/toast.ts';
import { t, tAny } from '../../../page/texts.ts';
import type { AccountRecord } from '../../../shared/account/account-record.ts';
import type { ConversationMessage } from '../../../shared/conversations/conversations.ts';
import { face } from '../faces/avatars.ts';
import { markedMember, nameLink } from '../faces/name-link.ts';
import { presenceIn } from '../faces/presence.ts';
import { askServer } from '../ground/ask-server.ts';
import { openMembers, showSavedDrafts } from '../ground/dialogues.ts';
import { textOf } from '../ground/draft-cache.ts';
import { drafts } from '../ground/drafts.ts';
import { pressOnce } from '../ground/press-once.ts';
import { requestOrTell } from '../ground/request-or-tell.ts';
import { highlightShared } from '../ground/shared-focus.ts';
import { appState } from '../ground/state.ts';
import { contentMenu } from '../sharing/content-menu.ts';
import { readerKey } from '../sharing/content-target.ts';
import { linksInList, mediaLinks } from '../writing/media-links.ts';
import { conversationName, othersIn } from './conversation-name.ts';
import { messageFiles } from './message-files.ts';
import { hasNewer, hasOlder } from './message-window.ts';
import type { OpenConversation } from './open-conversation.ts';
import { createReadingPlace } from './reading-place.ts';
import type { TalkComposer } from './talk-composer.ts';
import { keyOf } from './talk-writing.ts';

export interface TalkPaneParts {
  readonly talk: OpenConversation;
  readonly composer: TalkComposer;
  ownAccount(): Pick<AccountRecord, 'id' | 'username'> | undefined;
  /** Gives the way in for somebody who is only invited. */
  join(conversation: string): (() => unknown) | undefined;
  /** Called when something has changed that the list shows, too. */
  changed(): void;
  /** Called when the reader is no longer a member. */
  left(conversation: string): void;
  redraw(): void;
}

export interface TalkPane {
  /** Leads to a message, as soon as it is drawn. */
  show(message: string, wish?: CursorWish): void;
  toEnd(): void;
  draw(): TemplateResult;
  settle(): void;
  isVisible(): boolean;
  /** Whether the end of the last message is in view. */
  showsEnd(): boolean;
}

type ShownMessage = ConversationMessage & { readonly text: string; readonly at: number };

const LIST = 'private-messages';
/** How many pixels a position may be off, because a page may be drawn in any size. */
const ROUNDING = 2;
/** What is drawn until the server has told who is in the conversation. */
const UNKNOWN = { portrait: crew('person', 's'), head: '', said: undefined, isOver: false };
/** The field has gone while somebody wrote in it: their words are still there, and only among the drafts. */
const wayToWords = (conversation: string) =>
  textOf(drafts.get(keyOf(conversation))).trim()
    ? html`<button type="button" class="btn soft" @click=${() => showSavedDrafts()}>${t('Gesicherte Entwürfe anzeigen')}</button>`
    : '';

export function createTalkPane({ talk, composer, ownAccount, join, changed, left, redraw }: TalkPaneParts): TalkPane {
  let messageToHighlight = '';
  let cursorWish: CursorWish | undefined;
  let rows: readonly ShownMessage[] = [];
  let from: readonly ConversationMessage[] | undefined;
  const place = createReadingPlace(LIST);
  let turning = false;

  const messages = createMessageList<ShownMessage>({
    id: LIST,
    label: () => t('Nachrichten'),
    isOwn: ({ author }) => author === ownAccount()?.id,
    writer: ({ author, username, ...badges }) => ({
      id: author,
      name: username,
      face: () => face({ user: author }, username),
      title: () => nameLink(markedMember(author, badges), username),
    }),
    openLink: linksInList.openLink,
    below: (text, message) => html`${mediaLinks.previews(text)}${messageFiles(message.files)}`,
    menu: (message) =>
      contentMenu({
        kind: 'private-chat',
        id: message.id,
        private: true,
        conversationId: message.conversation,
        canDelete: message.canDelete,
        onDelete: () => remove(message),
      }),
    redraw,
  });

  async function remove({ conversation, id }: ShownMessage): Promise<void> {
    await askServer('message-delete', { conversation, id });
    if (conversation !== talk.id) return;
    talk.drop(id);
    await talk.refresh();
  }

  async function mute(value: boolean): Promise<void> {
    const conversation = talk.id;
    const ask = () => askServer('conversation-manage', { conversation, operation: 'mute', value });
    try {
      if (!(await pressOnce(`mute ${conversation}`, ask))) return;
      await talk.refresh();
      changed();
    } catch (error) {
      tellFailure(error);
    }
  }
  async function share(): Promise<void> {
    if (await requestOrTell('copy-share-link', { type: 'messages', id: talk.id })) toast(t('Link kopiert.'));
  }

  function rowsNow(): readonly ShownMessage[] {
    const { items } = talk.shown;
    if (items !== from) {
      if (turning) place.note();
      from = items;
      rows = items.map((item) => ({ ...item, text: item.body, at: item.created * 1000 }));
    }
    turning = talk.turning;
    return rows;
  }

  function notShown(): TemplateResult {
    const { id, problem, over } = talk;
    const text = tAny(problem);
    const accept = join(id);
    if (!accept && over) {
      return html`<div class="view-state" role="alert"><p>${text}</p>${wayToWords(id)}
        <button type="button" class="btn line" @click=${() => left(id)}>${t('Schließen')}</button></div>`;
    }
    if (!accept) return failed(text, talk.refresh);
    const action = html`<button type="button" class="btn soft" @click=${accept}>${t('Beitreten')}</button>`;
    return empty({ className: 'start', sign: 'invite', text, action });
  }

  /** The button for older messages scrolls with them, so that anyone who presses it sees them come. */
  const turn = (way: 'older' | 'newer') => {
    const [sign, name] = way === 'older' ? ['up', t('Ältere Nachrichten')] : ['down', t('Neuere Nachrichten')];
    return html`<div class="older"><button type="button" class="btn small quiet" tabindex="0" aria-disabled=${talk.turning}
      @click=${() => talk[way]().catch(tellFailure)}>${icon(sign, 's')}${name}</button></div>`;
  };

  function drawAbout(about: NonNullable<OpenConversation['about']>) {
    const { id } = talk;
    const { conversation, members } = about;
    const { type, muted } = conversation;
    const username = ownAccount()?.username ?? '';
    const [otherMember] = othersIn(members, username);
    const { presence, words, title } = presenceIn(members, username, type);
    const portrait = (size: '' | 's') =>
      type === 'dm' && otherMember
        ? face({ user: otherMember.user }, otherMember.username, size)
        : crew(type === 'dm' ? 'person' : 'group', size);
    const button = (label: string, sign: string, run: () => void) =>
      html`<button type="button" class="btn small" title=${label} aria-label=${label} @mousedown=${keepCursor} @click=${run}>${icon(sign, 's')}<span class="t">${label}</span></button>`;
    const showMembers = (invites = false) =>
      openMembers({
        about,
        invites,
        ownId: ownAccount()?.id ?? '',
        left: () => left(id),
        async changed() {
          changed();
          await talk.refresh();
          return talk.id === id ? talk.about?.members : undefined;
        },
      });
    /** Whether the other account is deleted, so that nobody would read what is written here. */
    const isOver = type === 'dm' && !otherMember;
    const isAlone = type === 'group' && conversation.owner === ownAccount()?.id && members.length < 2;
    const lonely = empty({
      className: 'start',
      sign: 'invite',
      text: t('Noch ist niemand sonst in dieser Gruppe.'),
      action: html`<button type="button" class="btn soft" @click=${() => showMembers(true)}>${t('Mitglied einladen')}</button>`,
    });
    const head = html`<header class="talk-head">${portrait('')}
          <h1 id="talk-name" class="cut">${
            type === 'dm' && otherMember
              ? nameLink({ user: otherMember.user }, otherMember.username)
              : conversationName({ ...conversation, members }, username)
          }</h1>
          <span class="people" title=${title}><span class="dot ${presence ? 'on' : ''}"></span><span class="w">${words}</span></span>
          <div class="row2">
            ${button(muted ? t('Hinweise einschalten') : t('Stummschalten'), muted ? 'bell' : 'mute', () => void mute(!muted))}
            ${button(t('Link teilen'), 'share', () => void share())}
            ${button(t('Mitglieder'), 'group', () => showMembers())}
          </div>
          <p>${t('Dauerhaft gespeichert · nur für Mitglieder · Transport über HTTPS, keine Ende-zu-Ende-Verschlüsselung.')}</p>
        </header>`;
    const said = html`${talk.shown.items.length || hasOlder(talk.shown) || isOver ? '' : isAlone ? lonely : empty({ className: 'start', sign: 'hello', text: t('Jedes Gespräch beginnt mit einem Hallo.') })}
        ${messages.draw({ place: id, messages: rowsNow(), revision: readerKey(appState()), above: hasOlder(talk.shown) ? turn('older') : '' })}
        ${hasNewer(talk.shown) ? turn('newer') : ''}`;
    return { portrait: portrait('s'), head, said, isOver };
  }

  return {
    show(message, wish = wishForCursor()) {
      messageToHighlight = message;
      cursorWish = wish;
      if (message) {
        talk.goTo(message).then(redraw, (error: unknown) => {
          if (message === messageToHighlight) messageToHighlight = '';
          tellFailure(error);
        });
      }
    },
    toEnd() {
      // Anyone who stands at the end stays there, whatever comes.
      document.getElementById(LIST)?.scrollTo({ top: 0, behavior: 'instant' });
      void talk.toNewest();
    },
    draw() {
      const { about } = talk;
      if (!about && talk.problem) return notShown();
      const { portrait, head, said, isOver } = about ? drawAbout(about) : UNKNOWN;
      // Anyone who has chosen the conversation may write at once, whatever is still to come.
      return html`<div class="conversation contents">${head}${said ?? loading()}${
        isOver
          ? html`<div class="note over">${t('Dieses Konto gibt es nicht.')}${wayToWords(talk.id)}</div>`
          : composer.draw(html`<span class="to">${portrait}</span>`)
      }</div>`;
    },
    settle() {
      messages.settle();
      place.keep();
      composer.settle();
      const list = document.getElementById(LIST);
      const found = messageToHighlight && list?.querySelector(`[data-share-id="${messageToHighlight}"]`);
      if (!found) return;
      highlightShared(messageToHighlight, list ?? document, cursorWish);
      messageToHighlight = '';
    },
    showsEnd() {
      const list = document.getElementById(LIST);
      const last = list?.querySelector('ol > .msg:last-child');
      return !list || !last || boxOf(last).bottom <= boxOf(list).bottom + ROUNDING;
    },
    isVisible: () => document.getElementById(LIST)?.checkVisibility() === true,
  };
}
