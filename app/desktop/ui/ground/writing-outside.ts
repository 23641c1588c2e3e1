import type { AppState } from '../../../shared/app-state.ts';
import { textOf } from './draft-cache.ts';
import { drafts } from './drafts.ts';

/**
 * Whether half a sentence stands in the chats' own window: that would close, or show another page's, before it is whole.
 * Here, only the drafts tell of it.
 */
export const isWritingOutside = async ({ selected, workspace }: AppState): Promise<boolean> =>
  workspace.detached.websites === true && textOf(await drafts.getFresh(`chat:${selected}`)).trim() !== '';
