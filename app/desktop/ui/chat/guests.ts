// The people in the public chats: how they are drawn, and who is not read at all.
import { html, type TemplateResult } from 'lit-html';
import type { MessageListParts } from '../../../page/kit/message-list.ts';
import { closeNameCard } from '../../../page/kit/name-card.ts';
import { person } from '../../../page/kit/person.ts';
import { t, tAny } from '../../../page/texts.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { type ChatMessage, isPeer, NAME_LENGTH, peerOf } from '../../../shared/chat/chat-protocol.ts';
import { cleanName } from '../../../shared/clean-text.ts';
import { UserError } from '../../../shared/user-error.ts';
import { face } from '../faces/avatars.ts';
import { blockPeer, createBlockList } from '../faces/block-list.ts';
import { nameLink } from '../faces/name-link.ts';
import { createOwnWords, identityOf } from '../faces/own-words.ts';
import { appState, onState } from '../ground/state.ts';
import { element, memberOf } from '../people/profiles.ts';
import { messageMenu } from '../sharing/content-menu.ts';
import { readerKey } from '../sharing/content-target.ts';
import { guestLink } from './guest-link.ts';

export interface Guests {
  /** Changes whenever a message may look different: somebody was blocked, or another one reads. */
  readonly revision: number;
  /** Whether nothing was written by anybody whom the user reads. */
  isSilent(messages: readonly ChatMessage[]): boolean;
  /** What a message list asks about people. */
  readonly inList: Pick<MessageListParts<ChatMessage>, 'isOwn' | 'isHidden' | 'writer' | 'menu'>;
  /** What scripts outside this app find as `TivoraGuest`. */
  readonly published: {
    readonly revision: number;
    name(peer: string, label?: string, meta?: Partial<ChatMessage>): HTMLElement;
    hidden(message: ChatMessage): boolean;
    block(peer: string, value: boolean): Promise<void>;
    openPeer(): Promise<never>;
    openInbox(): Promise<never>;
  };
}

/** Somebody without a name is called "Gast", which the servers keep in German. */
export function shownName(given: string): string {
  const name = cleanName(given, NAME_LENGTH);
  return name && name !== 'Gast' ? name : t('Gast');
}

const nameOf = ({ guestState, name = '' }: Partial<ChatMessage>): string =>
  guestState === 'inactive' ? t('Inaktiver Gast') : shownName(name);

const isGuestPeer = (peer: string) => isPeer(peer) && peer.startsWith('g:');
/** Names that show a guest by themselves, whatever language their reader speaks. */
const GUEST_NAME = /^Gast(-[0-9a-f]{4})?$/;
/** Guests choose their name, and may take that of a member. Where a server knows no accounts, there is nobody to take for one. */
const needsMark = (message: ChatMessage, name: string): boolean =>
  isGuestPeer(peerOf(message)) && message.guestState !== 'inactive' && name !== t('Gast') && !GUEST_NAME.test(name);

async function needsAccount(): Promise<never> {
  throw new UserError('Für persönliche Unterhaltungen bitte mit einem Tivora-Konto anmelden.');
}

export function createGuests(changed: () => void): Guests {
  const ownWords = createOwnWords();
  const blocked = createBlockList(changed);
  let identity = '';
  let reader = '';
  let readers = 0;

  const take = (state: AppState) => {
    if (reader !== readerKey(state)) readers++;
    reader = readerKey(state);
    if (identity !== identityOf(state)) closeNameCard();
    identity = identityOf(state);
    ownWords.take(state);
    blocked.take(state);
  };
  const now = appState();
  if (now) take(now);
  onState(take);

  function title(peer: string, name: string, { guestState, guestStatus }: Partial<ChatMessage>): TemplateResult {
    if (!isPeer(peer)) return html`<b dir="auto">${name}</b>`;
    const hint =
      guestState === 'inactive'
        ? tAny(guestStatus ?? '') || t('Dieser Gast nimmt zurzeit nicht mehr teil. Seine Nachrichten bleiben erhalten.')
        : t('Gastprofil und Kontaktmöglichkeiten');
    return guestLink(peer, name, hint, ownWords.isSelf);
  }
  const isHidden = (message: ChatMessage) => !ownWords.isOwn(message) && blocked.has(peerOf(message));

  const guests: Guests = {
    get revision() {
      return ownWords.revision + blocked.revision + readers;
    },
    isSilent: (messages) => messages.every((message) => !ownWords.isOwn(message) && blocked.isBlocked(peerOf(message))),
    inList: {
      menu: messageMenu,
      isOwn: ownWords.isOwn,
      isHidden,
      writer(message) {
        const member = memberOf(message);
        const peer = peerOf(message);
        const name = nameOf(message);
        const id = `${peer} ${name}`;
        if (member) return { id, name, face: () => face(member, name), title: () => nameLink(member, name) };
        const isMarked = needsMark(message, name);
        return {
          id,
          name: isMarked ? `${name}, ${t('Gast')}` : name,
          face: () => person({ name, guest: peer }),
          title: () =>
            html`${title(peer, name, message)}${isMarked ? html`<span class="as-guest">${t('Gast')}</span>` : ''}`,
        };
      },
    },
    published: {
      get revision() {
        return guests.revision;
      },
      name(peer, label = '', meta = {}) {
        const name = nameOf({ ...meta, name: label });
        return element(html`${person({ name, guest: peer }, 's')}${title(peer, name, meta)}`);
      },
      hidden: isHidden,
      block: blockPeer,
      openPeer: needsAccount,
      openInbox: needsAccount,
    },
  };
  return guests;
}
