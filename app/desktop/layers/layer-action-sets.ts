// What the app knows of each action before it sends it.
import { LAYER_ACTIONS } from '../../shared/layers/layer-actions.ts';
import type { Trait } from '../../shared/server-actions.ts';

const ACTIONS: Readonly<Record<string, Trait>> = LAYER_ACTIONS;
const traitOf = (action: string) => (Object.hasOwn(ACTIONS, action) ? ACTIONS[action] : undefined);

/** Windows may ask for it: the others are the main process's own. */
export const isForWindows = (action: string): boolean => traitOf(action)?.by !== 'app' && traitOf(action) !== undefined;
export const isPublicAction = (action: string): boolean => traitOf(action)?.for === 'anybody';
const LONGEST = 131_072;
/** In characters of JSON. */
export const longest = (action: string): number => traitOf(action)?.length ?? LONGEST;
/** Asked twice it does no harm. */
export const isRepeatable = (action: string): boolean => traitOf(action)?.again === true;

/** Of these, a refusal speaks of conversations. */
const TALKS = [
  'conversations',
  'messages',
  'message-search',
  'message-send',
  'conversation-read',
  'conversation-manage',
  'conversation-create',
];
export const isTalk = (action: string): boolean => TALKS.includes(action);

const WITHOUT_CHATS_OFF = ['message-send', 'conversation-create', 'conversation-manage'];
/** Refused while the user has switched the chats off. */
export const needsChats = (action: string): boolean => WITHOUT_CHATS_OFF.includes(action);

const BRINGS_NEWS = [
  'friendship',
  'profile-comment',
  'notification-read',
  'prefs',
  'block',
  'conversation-manage',
  'conversation-read',
];
/** Afterwards the list of news may be another one. */
export const bringsNews = (action: string): boolean => BRINGS_NEWS.includes(action);

const CHANGES_PEOPLE = ['profile-save', 'moderation-delete'];
/** Afterwards profiles look otherwise. */
export const changesPeople = (action: string): boolean => CHANGES_PEOPLE.includes(action);
