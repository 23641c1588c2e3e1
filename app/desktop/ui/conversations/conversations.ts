// Private and group conversations in the main window: the list at its right, and the open one in its pane. Which one is
// open stands in the workspace's record; the page follows it.
import { html, type TemplateResult } from 'lit-html';
import type { AppState } from '../../../shared/app-state.ts';
import type { ConversationMessage } from '../../../shared/conversations/conversations.ts';
import { icon } from '../../../shared/page/kit/icon.ts';
import { createMessageList } from '../../../shared/page/kit/message-list.ts';
import { openMenu } from '../../../shared/page/kit/options-menu.ts';
import { crew } from '../../../shared/page/kit/person.ts';
import { failed, loading } from '../../../shared/page/kit/states.ts';
import { toast } from '../../../shared/page/kit/toast.ts';
import { request } from '../bridge.ts';
import { drafts } from '../drafts/drafts.ts';
import { t } from '../i18n/runtime.ts';
import { askLayers } from '../layers/ask-layers.ts';
import { tellFailure } from '../layers/drop-media.ts';
import { medium } from '../layers/medium.ts';
import { linksInList, mediaLinks } from '../media-links.ts';
import { face } from '../people/avatars.ts';
import { nameLink } from '../people/name-link.ts';
import type { Preferences } from '../preferences.ts';
import { requestOrTell } from '../request-or-tell.ts';
import { appState } from '../state.ts';
import { createConversationList } from './conversation-list.ts';
import { conversationName, othersIn, presenceWords } from './conversation-name.ts';
import { createInboxNews } from './inbox-news.ts';
import { openMembers } from './members-dialog.ts';
import { hasNewer, hasOlder } from './message-window.ts';
import { createOpenConversation } from './open-conversation.ts';
import { createTalkComposer } from './talk-composer.ts';
import { dispose } from './voice.ts';

const REFRESH = 8000;

export interface Conversations {
  /** All of them, or what is new. */
  side(state: AppState): TemplateResult;
  open(id: string, message?: string): void;
  close(): void;
  update(state: AppState): void;
  draw(): TemplateResult;
  settle(): void;
}

type Shown = ConversationMessage & { readonly text: string; readonly at: number };

export function createConversations(parts: {
  readonly preferences: Preferences;
  tabs(): { open(id: string): void; sync(items: readonly { readonly id: string; readonly title: string }[]): void };
  redraw(): void;
}): Conversations {
  const { preferences, redraw } = parts;
  const own = () => appState()?.account ?? undefined;
  const talk = createOpenConversation(redraw, () => void list.refresh());
  let account: string | undefined;
  let unread = 0;
  let side: 'list' | 'news' = 'list';
  let target = '';
  let shown: readonly Shown[] = [];
  let from: readonly ConversationMessage[] | undefined;

  const list = createConversationList({
    preferences,
    own,
    open,
    redraw,
    loaded: (items) =>
      parts.tabs().sync(
        items.map((item) => {
          const [other] = item.type === 'dm' ? othersIn(item.members, own()?.username) : [];
          return { ...item, title: conversationName(item, own()?.username), person: other?.user ?? '' };
        }),
      ),
  });
  const composer = createTalkComposer({
    drafts,
    account: () => own()?.id ?? '',
    redraw,
    sent(conversation) {
      if (conversation === talk.id) void talk.toNewest();
      void list.refresh();
    },
  });
  const messages = createMessageList<Shown>({
    id: 'private-messages',
    label: () => t('Nachrichten'),
    isOwn: ({ author }) => author === own()?.id,
    writer: ({ author, username }) => ({
      id: author,
      name: username,
      face: () => face({ user: author }, username),
      title: () => nameLink({ user: author }, username),
    }),
    openLink: linksInList.openLink,
    below: (text, message) =>
      html`${mediaLinks.previews(text)}${message.files.map((file) => medium(file, t('Nachrichtenanhang')))}${
        message.canDelete
          ? html`<button type="button" class="btn icon small dots" title=${t('Weitere Aktionen')} aria-label=${t('Weitere Aktionen')}
              @click=${(event: Event) => openMenu(event.currentTarget as HTMLElement, [{ label: t('Löschen'), sign: 'trash', danger: true, run: () => remove(message) }])}>${icon('more', 's')}</button>`
          : ''
      }`,
    redraw,
  });

  async function remove({ conversation, id }: Shown): Promise<void> {
    await askLayers('message-delete', { conversation, id });
    if (conversation === talk.id) await talk.refresh();
  }
  function open(id: string, message = ''): void {
    target = message;
    const { workspace } = appState() ?? {};
    if (workspace?.conversation === id) void follow();
    const away = workspace?.detached.inbox;
    void (away
      ? requestOrTell('open-inbox', id)
      : requestOrTell('workspace', {
          conversation: id,
          privateMode: workspace?.privateMode === 'only' ? 'only' : 'split',
        }).then(() => request('main-view', 'messages')));
  }
  /** To the message that somebody looks for. */
  async function follow(): Promise<void> {
    if (target) await talk.goTo(target).catch(tellFailure);
  }
  async function mute(value: boolean): Promise<void> {
    try {
      await askLayers('conversation-manage', { conversation: talk.id, operation: 'mute', value });
      await Promise.all([talk.refresh(), list.refresh()]);
    } catch (error) {
      tellFailure(error);
    }
  }
  const isRead = () =>
    document.hasFocus() &&
    appState()?.mainView === 'messages' &&
    document.getElementById('private-messages')?.checkVisibility() === true;

  setInterval(() => {
    if (document.hidden || !own() || document.querySelector('dialog[open]')) return;
    // Another window may show it.
    const isHere = document.querySelector('.conversation') !== null;
    if (isHere && !appState()?.chatDisabled) talk.tick();
    list.tick();
  }, REFRESH);

  function rows(): readonly Shown[] {
    const { items } = talk.shown;
    if (items !== from) {
      from = items;
      shown = items
        .filter(({ deleted }) => !deleted)
        .map((item) => ({ ...item, text: item.body, at: item.created * 1000 }));
    }
    return shown;
  }

  const news = createInboxNews({
    redraw,
    signal: new AbortController().signal,
    async openConversation(id) {
      show('list');
      await list.refresh();
      if (list.items.some((item) => item.id === id && item.status === 'active')) open(id);
    },
  });
  function show(next: typeof side): void {
    side = next;
    if (side === 'news') news.reload();
    redraw();
  }
  const entry = (key: typeof side, name: string) =>
    html`<button type="button" aria-current=${side === key ? 'true' : 'false'} @click=${() => show(key)}>${name}</button>`;

  async function share(): Promise<void> {
    if (await requestOrTell('copy-share-link', { type: 'messages', id: talk.id })) toast(t('Link kopiert.'));
  }

  return {
    side: ({ workspace }) => html`<nav class="lines" aria-label=${t('Persönliche Chats')}>
        ${entry('list', t('Unterhaltungen'))}${entry('news', t('Nachrichten & Einladungen'))}</nav>
      <div class="conversations listed">${side === 'news' ? news.draw() : list.draw(workspace.conversation)}</div>`,
    open,
    close() {
      void request('workspace', { conversation: '' });
    },
    update(state) {
      const told = state.layers?.unread ?? 0;
      if (state.account?.id !== account) {
        account = state.account?.id;
        talk.open('');
        side = 'list';
        void list.refresh();
      } else if (told > unread) {
        talk.tick();
        list.tick();
        if (side === 'news') news.refresh();
      }
      unread = told;
      const id = account ? state.workspace.conversation : '';
      if (id === talk.id) return;
      dispose();
      talk.open(id);
      if (id) parts.tabs().open(id);
      void follow();
    },
    draw() {
      const { id, about } = talk;
      if (!about) return talk.problem ? failed(talk.problem, talk.refresh) : loading();
      const { conversation, members } = about;
      const { type, muted } = conversation;
      const username = own()?.username;
      const named = { ...conversation, members };
      const [other] = othersIn(members, username);
      const portrait = (size: '' | 's') =>
        type === 'dm' && other ? face({ user: other.user }, other.username, size) : crew('group', size);
      const button = (label: string, sign: string, run: () => void) =>
        html`<button type="button" class="btn small" title=${label} aria-label=${label} @click=${run}>${icon(sign, 's')}<span class="t">${label}</span></button>`;
      const members_ = () =>
        openMembers({
          about,
          own: own()?.id ?? '',
          changed: () => void Promise.all([talk.refresh(), list.refresh()]),
          left() {
            void request('workspace', { conversation: '' });
            void list.refresh();
          },
        });
      return html`<div class="conversation contents">
        <header class="talk-head">${portrait('')}
          <h1 class="cut">${type === 'dm' && other ? nameLink({ user: other.user }, other.username) : conversationName(named, username)}</h1>
          <span class="people">${presenceWords(named, username)}</span>
          <div class="row2">
            ${button(muted ? t('Hinweise einschalten') : t('Stummschalten'), muted ? 'bell' : 'mute', () => void mute(!muted))}
            ${button(t('Link teilen'), 'share', () => void share())}
            ${button(t('Mitglieder'), 'group', members_)}
          </div>
          <p>${t('Dauerhaft gespeichert · nur für Mitglieder · Transport über HTTPS, keine Ende-zu-Ende-Verschlüsselung.')}</p>
        </header>
        ${hasOlder(talk.shown) ? html`<div class="older"><button type="button" class="btn small quiet" @click=${() => talk.older().catch(tellFailure)}>${icon('up', 's')}${t('Ältere Nachrichten')}</button></div>` : ''}
        ${messages.draw({ place: id, messages: rows() })}
        ${hasNewer(talk.shown) ? html`<div class="older"><button type="button" class="btn small quiet" @click=${() => talk.newer().catch(tellFailure)}>${icon('down', 's')}${t('Neuere Nachrichten')}</button></div>` : ''}
        ${composer.draw(id, html`<span class="to">${portrait('s')}</span>`, talk.shown.last)}
      </div>`;
    },
    settle() {
      messages.settle();
      composer.settle();
      const found = target && document.querySelector(`#private-messages [data-share-id="${target}"]`);
      if (found) {
        found.scrollIntoView({ block: 'center' });
        target = '';
      }
      if (talk.id && isRead()) talk.markRead();
    },
  };
}
