// A link leads to something that was said in a public chat: it comes into view as soon as its chat has it.

import { type CursorWish, wishForCursor } from '../../../page/kit/cursor.ts';
import { toast } from '../../../page/kit/toast.ts';
import { t } from '../../../page/texts.ts';
import { isRecord } from '../../../shared/is-record.ts';
import type { LayerTarget } from '../../../shared/workspace/workspace.ts';
import { requestOrTell } from '../ground/request-or-tell.ts';
import { highlightShared } from '../ground/shared-focus.ts';

let awaited = '';
let wish: CursorWish | undefined;

/** To be called by each chat after drawing. */
export function checkSharedFocus(): void {
  if (awaited && highlightShared(awaited, document, wish)) awaited = '';
}

export async function openPublicChat({ scope = 'page', url = '', id = '', turn }: LayerTarget): Promise<void> {
  const cursorWish = wishForCursor();
  if (scope === 'global') {
    if (!(await requestOrTell('open-community', true))) return;
  } else {
    const opened = await requestOrTell('open-page', { url, scope, ...(turn ? { turn } : {}) });
    if (!opened) return;
    if (opened.chatDisabled) toast(t('Webseiten-Chats sind ausgeschaltet.'));
  }
  awaited = id;
  wish = cursorWish;
  checkSharedFocus();
}

export function showChatTarget(target: unknown): void {
  if (isRecord(target) && target.type === 'public-chat') void openPublicChat(target as unknown as LayerTarget);
}
