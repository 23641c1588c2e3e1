// What the app knows of each action before it sends it.

import type { Trait } from '../../shared/action-traits.ts';
import { CONVERSATION_ACTIONS } from '../../shared/conversations/conversation-actions.ts';
import { SERVER_ACTIONS, type ServerActions } from '../../shared/server-actions.ts';

const ACTIONS: Readonly<Record<string, Trait>> = SERVER_ACTIONS;
const traitOf = (action: string) => (Object.hasOwn(ACTIONS, action) ? ACTIONS[action] : undefined);

/** Windows may ask for it: the others are the main process's own. */
export const isForWindows = (action: string): boolean => traitOf(action)?.by !== 'app' && traitOf(action) !== undefined;
export const isPublicAction = (action: string): boolean => traitOf(action)?.for === 'anybody';
const LONGEST = 131_072;
/** In characters of JSON. */
export const longest = (action: string): number => traitOf(action)?.length ?? LONGEST;
/** Asked twice it does no harm. */
export const isRepeatable = (action: string): boolean => traitOf(action)?.again === true;

const among =
  (...names: readonly (keyof ServerActions)[]) =>
  (action: string): boolean =>
    names.some((name) => name === action);

/** Of these, a refusal speaks of conversations. */
export const isTalk = (action: string): boolean => Object.hasOwn(CONVERSATION_ACTIONS, action);
/** Refused while the user has switched the chats off. */
export const needsChats = among('message-send', 'conversation-create', 'conversation-manage');
/** Afterwards the list of news may be another one. */
export const bringsNews = among(
  'friendship',
  'profile-comment',
  'notification-read',
  'prefs',
  'block',
  'conversation-manage',
  'conversation-read',
);
/** Afterwards profiles look otherwise. */
export const changesPeople = among('profile-save', 'moderation-delete');
