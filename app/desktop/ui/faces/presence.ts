// Whether somebody is online, and where, in words. The server tells only what they let others see.

import { t } from '../../../page/texts.ts';
import type { ConversationMember } from '../../../shared/conversations/conversations.ts';
import type { PublicPresence } from '../../../shared/layers/layer-contents.ts';
import { appState } from '../ground/state.ts';

type Presence = PublicPresence | null | undefined;

/** Empty for somebody who is online and shows no place. */
export function whereabouts(presence: Presence): string {
  if (!presence?.online) return t('Gerade nicht sichtbar');
  const { website, layer, chat } = presence;
  const places = [website && t('Auf einer Webseite'), layer && t('Im Second Layer'), chat && t('Im Chat')];
  return places.filter(Boolean).join(' · ');
}

function badge(presence: Presence, words = presence?.online ? t('Online') : t('Nicht sichtbar')): HTMLElement {
  const element = document.createElement('span');
  element.className = 'presence';
  element.toggleAttribute('data-online', presence?.online === true);
  element.textContent = words;
  element.title = whereabouts(presence);
  return element;
}

type Members = readonly Pick<ConversationMember, 'username' | 'status' | 'presence'>[];

/** Which of the others in a conversation are online. Somebody who is only invited doesn't count. */
function presenceAmong(members: Members, own: string, type: string) {
  const onlineMembers = members.filter(
    ({ username, status, presence }) => username !== own && status === 'active' && presence?.online,
  );
  const count = onlineMembers.length;
  const group = count ? t('{count} online', { count }) : t('Niemand sichtbar');
  const names = onlineMembers.map(({ username, presence }) => `${username}: ${whereabouts(presence)}`).join('\n');
  return {
    /** Where the first member is who is online. */
    presence: onlineMembers[0]?.presence,
    words: type === 'group' ? group : count ? t('Online') : t('Nicht sichtbar'),
    title: names || t('Kein sichtbarer Online-Status. Verborgene Anwesenheit bleibt geschützt.'),
  };
}

/**
 * Without a connection nobody shows as online: they may have gone, or hidden. While its reader has the chats off, there is
 * none, and the server still tells.
 */
export const isPresenceKnown = (): boolean => {
  const { connected = true, chatDisabled = false } = appState() ?? {};
  return connected || chatDisabled;
};
export const presenceIn: typeof presenceAmong = (members, own, type) =>
  presenceAmong(isPresenceKnown() ? members : [], own, type);

function conversation(members: Members, own: string, type: string): HTMLElement {
  const { presence, words, title } = presenceAmong(members, own, type);
  const element = badge(presence, words);
  element.title = title;
  return element;
}

/** For scripts outside this app. */
export const online = { description: whereabouts, badge, conversation };
