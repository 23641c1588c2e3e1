// What the app knows of each action before it sends it.

import type { Trait } from '../../shared/action-traits.ts';
import { CONVERSATION_ACTIONS } from '../../shared/conversations/conversation-actions.ts';
import { SERVER_ACTIONS, type ServerActions } from '../../shared/server-actions.ts';

const ACTIONS: Readonly<Record<string, Trait>> = SERVER_ACTIONS;
const traitOf = (action: string) => (Object.hasOwn(ACTIONS, action) ? ACTIONS[action] : undefined);

/** Windows may ask for this action. All others belong to the main process. */
export const isForWindows = (action: string): boolean => traitOf(action)?.by !== 'app' && traitOf(action) !== undefined;
export const isPublicAction = (action: string): boolean => traitOf(action)?.for === 'anybody';
const LONGEST = 131_072;
/** How long a request for this action may be, in characters of JSON. */
export const longest = (action: string): number => traitOf(action)?.length ?? LONGEST;
/** The action does no harm when the server gets it twice. */
export const isRepeatable = (action: string): boolean => traitOf(action)?.again === true;

const among =
  (...names: readonly (keyof ServerActions)[]) =>
  (action: string): boolean =>
    names.some((name) => name === action);

/** These lists may be long, and are asked for again and again. */
export const isLongList = among(
  'avatars',
  'blocked',
  'dashboard',
  'favorites',
  'notifications',
  'saved-pages',
  'xp-state',
);
/** When these actions fail, the user reads of conversations, and not of a Second Layer. */
export const isTalk = (action: string): boolean => Object.hasOwn(CONVERSATION_ACTIONS, action);
/** These actions are refused while the user has switched the chats off. */
export const needsChats = among('message-send', 'conversation-create', 'conversation-manage');
/** These actions may change the list of news. */
export const bringsNews = among(
  'friendship',
  'profile-comment',
  'notification-read',
  'prefs',
  'block',
  'conversation-manage',
  'conversation-read',
);
/** These actions change how people's profiles look. */
export const changesPeople = among('profile-save', 'moderation-delete');
