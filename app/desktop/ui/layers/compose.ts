// Somebody comes to a Second Layer to write there: after signing in for it, or to go on with a saved draft.
import { UserError } from '../../../shared/user-error.ts';
import type { LayerTarget } from '../../../shared/workspace/workspace.ts';
import { askServer } from '../ground/ask-server.ts';
import { request } from '../ground/bridge.ts';
import { sayWhy } from '../writing/bookmarks.ts';
import { openEditor } from './editor.ts';
import type { ViewContext } from './views.ts';

export interface ComposeTarget extends LayerTarget {
  readonly composePost?: boolean;
  /** The post to be changed; undefined for a new one. */
  readonly editPost?: string;
  readonly quote?: string;
}

export async function compose(context: ViewContext, { editPost, quote }: ComposeTarget): Promise<void> {
  const { id, url } = context.layer.layer;
  // Until the editor stands there, the wish is kept.
  const shown = () => void request('confirm-first-post', { url }).catch(() => {});
  try {
    const item = editPost ? (await askServer('get', { id: editPost })).content : undefined;
    if (item && (item.layer !== id || !item.canDelete)) {
      throw new UserError('Der Beitrag ist für dieses Konto nicht mehr bearbeitbar.');
    }
    if (!context.signal.aborted) await openEditor(context, { ...(item ? { item } : {}), quote, shown });
  } catch (error) {
    if (!context.signal.aborted) sayWhy(context, error);
  }
}
