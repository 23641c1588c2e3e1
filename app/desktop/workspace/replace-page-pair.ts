// The website view moved on: the page it left gives its tabs to the next one. Whatever else is open stays.
import { roomFor } from '../../shared/addresses/urls.ts';
import { close, key } from '../../shared/workspace/layer-tabs.ts';
import type { WorkspaceRecord } from '../../shared/workspace/workspace.ts';

export interface Replacement {
  /** The record as it would be, to plan with. */
  readonly workspace: WorkspaceRecord;
  readonly chatIDs: readonly string[];
  apply(closeChat: (id: string) => void, onActiveLayerClosed: () => void): void;
}

const layerKey = (url: unknown) =>
  typeof url === 'string' ? key({ type: 'page', page: { url, title: '' } }) : undefined;

export function planReplacement(
  live: WorkspaceRecord,
  chats: readonly { readonly id: string; readonly page: string }[],
  previousURL: unknown,
  nextURL: string,
): Replacement {
  const [previous, next] = [layerKey(previousURL), layerKey(nextURL)];
  if (!previous || !next || previous === next) return { workspace: live, chatIDs: [], apply: () => {} };
  const [page, nextPage] = [roomFor(previousURL)?.id, roomFor(nextURL)?.id];
  const workspace = structuredClone(live);
  close(workspace, previous);
  const chatIDs = page === nextPage ? [] : chats.filter((tab) => tab.page === page).map(({ id }) => id);
  return {
    workspace,
    chatIDs,
    apply(closeChat, onActiveLayerClosed) {
      const wasActive = key(live.layerTarget) === previous;
      if (close(live, previous) && wasActive) onActiveLayerClosed();
      for (const id of chatIDs) closeChat(id);
    },
  };
}
