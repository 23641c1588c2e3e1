// What scripts outside this app find as `TivoraProfiles`, on every page that shows people.
import { html, render } from 'lit-html';
import { t } from '../../../page/texts.ts';
import type { ChatMessage } from '../../../shared/chat/chat-protocol.ts';
import type { AvatarTarget } from '../../../shared/layers/layer-contents.ts';
import type { PersonBadges } from '../../../shared/membership/badges.ts';
import { isServerId } from '../../../shared/server-ids.ts';
import { followMembership } from '../account/membership.ts';
import type { Guests } from '../chat/guests.ts';
import { keepProfilesReady } from '../faces/ask-people.ts';
import { bind, face, followFaces, invalidate } from '../faces/avatars.ts';
import { cardOf, markedMember, nameLink } from '../faces/name-link.ts';
import { online } from '../faces/presence.ts';
import { openFriends, openProfile, showFavourites } from '../ground/dialogues.ts';
import { highlightShared } from '../ground/shared-focus.ts';
import { takeState } from '../ground/state.ts';
import { progression } from '../levels/progression.ts';
import { favoriteButton } from '../pages/favourite-star.ts';
import { contentMenu } from '../sharing/content-menu.ts';
import type { ContentKind } from '../sharing/content-target.ts';
import { sharePublicly } from '../sharing/public-link.ts';
import { shareOriginal } from '../sharing/share-original.ts';
import { checkSharedFocus, openPublicChat } from '../writing/linked-message.ts';
import { friendPicker } from './friend-picker.ts';

type Line = Pick<ChatMessage, 'accountId' | 'name' | keyof PersonBadges>;
type GuestName = Guests['published']['name'];

/** The member who wrote a chat line; undefined for one that a guest wrote. */
export const memberOf = ({ accountId = '', ...badges }: Line): AvatarTarget | undefined =>
  isServerId(accountId) ? markedMember(accountId, badges) : undefined;

/** For scripts outside this app. */
export function element(content: unknown): HTMLElement {
  const host = document.createElement('span');
  host.className = 'who';
  render(content, host);
  return host;
}

function name(
  { displayName, ...target }: AvatarTarget & { readonly displayName?: string },
  label?: string,
): HTMLElement {
  const known = label || target.username || t('Profil');
  return element(html`${face(target, known, 's')}${nameLink(target, displayName || known)}`);
}

export function openPeople(guestName: GuestName) {
  followFaces();
  followMembership();
  keepProfilesReady();
  return {
    TivoraAvatars: { bind, invalidate },
    TivoraOnline: online,
    TivoraProgression: progression,
    TivoraProfiles: {
      open: openProfile,
      friends: () => openFriends(),
      friendPicker,
      popover: (target: AvatarTarget, anchor: HTMLElement, label?: string, pinned = false) =>
        cardOf(target, label || target.username || t('Profil')).openAt(anchor, pinned),
      shareOriginal,
      sharePublic: sharePublicly,
      publicButton: (kind: ContentKind, id: string) =>
        element(contentMenu({ kind, id, public: true, canReport: false })),
      favoriteButton,
      favorites: showFavourites,
      name,
      messageName(message: ChatMessage, label = message.name): HTMLElement {
        const target = memberOf(message);
        return target ? name(target, label) : guestName(message.guestId ?? `g:${message.sender}`, label, message);
      },
      avatar: (at: HTMLElement, target: AvatarTarget | null, label: string) => void bind(at, target, label),
      highlightShared,
      checkSharedFocus,
      openPublicChat,
      update: takeState,
    },
  };
}
