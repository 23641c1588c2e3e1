// The people in the public chats: how they are drawn, and the card at the name of who has no public profile.
import { html, type TemplateResult } from 'lit-html';
import type { AppState } from '../../../shared/app-state.ts';
import { type ChatMessage, isPeer, NAME_LENGTH } from '../../../shared/chat/chat-protocol.ts';
import { cleanName } from '../../../shared/clean-text.ts';
import { openConfirm } from '../../../shared/page/kit/form.ts';
import type { MessageListParts } from '../../../shared/page/kit/message-list.ts';
import { closeNameCard, type NameCard, nameCard } from '../../../shared/page/kit/name-card.ts';
import { person } from '../../../shared/page/kit/person.ts';
import { toast } from '../../../shared/page/kit/toast.ts';
import { t, tAny } from '../i18n/runtime.ts';
import { face } from '../people/avatars.ts';
import { cardContent } from '../people/card-content.ts';
import { nameLink } from '../people/name-link.ts';
import { memberOf } from '../people/profiles.ts';
import { appState, onState } from '../state.ts';
import { contact, createBlockList } from './block-list.ts';
import { createOwnWords, identityOf } from './own-words.ts';

export interface Guests {
  /** Changes whenever a message may look different: somebody was blocked, or oneself became known. */
  readonly revision: number;
  /** What a message list asks about them. */
  readonly inList: Pick<MessageListParts<ChatMessage>, 'isOwn' | 'isHidden' | 'writer'>;
}

const peerOf = (message: ChatMessage): string =>
  message.guestId ?? (memberOf(message) ? `u:${message.accountId}` : `g:${message.sender}`);

/** Without a name one is "Gast": the servers keep it in German. */
function shownName(given: string): string {
  const name = cleanName(given, NAME_LENGTH);
  return name && name !== 'Gast' ? name : t('Gast');
}

export function createGuests(changed: () => void): Guests {
  const own = createOwnWords();
  const blocked = createBlockList(changed);
  let identity = '';

  const take = (state: AppState) => {
    if (identity !== identityOf(state)) closeNameCard();
    identity = identityOf(state);
    own.take(state);
    blocked.take(state);
  };
  const now = appState();
  if (now) take(now);
  onState(take);

  /** All their messages leave the page at once. */
  const askToBlock = (peer: string, name: string) =>
    openConfirm({
      heading: t('{name} blockieren?', { name }),
      text: t('Du siehst dann in keinem Chat mehr, was {name} schreibt.', { name }),
      send: t('Blockieren'),
      async submit() {
        await blocked.block(peer, true);
        const undo = () => blocked.block(peer, false).catch((error: Error) => toast(error.message, { tone: 'bad' }));
        toast(t('{name} ist blockiert.', { name }), { action: { label: t('Rückgängig'), run: undo } });
        return { ok: true };
      },
    });

  async function fill(card: NameCard, peer: string, name: string): Promise<void> {
    const show = cardContent(card, person({ name, guest: peer }, 'l'), name);
    if (own.isSelf(peer)) return show({ status: t('Dein Gastprofil') });
    show({ status: t('Kontakt wird geladen …') });
    try {
      const info = await contact({ operation: 'info', peer });
      const guest = peer.startsWith('g:') ? t('Gast · kein öffentliches Kontoprofil') : t('Tivora-Mitglied');
      const status = info.guestState === 'inactive' && info.guestStatus ? tAny(String(info.guestStatus)) : guest;
      const allow = { label: t('Blockierung aufheben'), sign: 'block', run: () => blocked.block(peer, false) };
      const ask = () => {
        // First, so that the focus goes back to the name.
        card.close();
        askToBlock(peer, name);
      };
      const refuse = { label: t('Blockieren'), sign: 'block', danger: true, run: ask };
      show({ status, entries: [info.blocked ? allow : refuse] });
    } catch (error) {
      show({ status: (error as Error).message });
    }
  }

  function title(peer: string, name: string, message: ChatMessage): TemplateResult {
    const member = memberOf(message);
    const { guestState, guestStatus } = message;
    if (member) return nameLink(member, name);
    if (!isPeer(peer)) return html`<b dir="auto">${name}</b>`;
    const hint =
      guestState === 'inactive'
        ? tAny(guestStatus ?? '') || t('Dieser Gast nimmt zurzeit nicht mehr teil. Seine Nachrichten bleiben erhalten.')
        : t('Gastprofil und Kontaktmöglichkeiten');
    const card = nameCard(name, (opened) => fill(opened, peer, name));
    return html`<button type="button" class="who-is" dir="auto" title=${hint} aria-haspopup="dialog" @click=${card.pin}
      @pointerenter=${card.rest} @pointerleave=${card.leave}>${name}</button>`;
  }

  return {
    get revision() {
      return own.revision + blocked.revision;
    },
    inList: {
      isOwn: own.isOwn,
      isHidden: (message) => !own.isOwn(message) && blocked.has(peerOf(message)),
      writer(message) {
        const member = memberOf(message);
        const { guestState } = message;
        const peer = peerOf(message);
        const name = guestState === 'inactive' ? t('Inaktiver Gast') : shownName(message.name);
        return {
          id: `${peer} ${name}`,
          name,
          face: () => (member ? face(member, name) : person({ name, guest: peer })),
          title: () => title(peer, name, message),
        };
      },
    },
  };
}
