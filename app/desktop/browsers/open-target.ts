// An extension's user wants to see a page's Second Layer or its chat, here in the app.
import { chatsFor } from '../../shared/addresses/urls.ts';
import type { ChatRooms } from '../chat/rooms.ts';
import type { EmbeddedLayers } from '../layers/embedded-layers.ts';
import type { OpenTarget } from './bridge.ts';

export async function openTarget(
  { url, title, view, section }: OpenTarget,
  parts: { readonly rooms: ChatRooms; openLayer: EmbeddedLayers['openLayer']; show(pane: 'layer' | 'websites'): void },
): Promise<boolean> {
  const chats = chatsFor(url);
  if (!chats) return false;
  const { page, site } = chats;
  if (view === 'layer') {
    // The page is confirmed first; what comes of that stands in the app, and the extension needn't wait for it.
    void parts.openLayer({ type: 'page', page: { url, title }, ...(section ? { section } : {}) });
  } else {
    if (!parts.rooms.catalogue.has(page.id)) return false;
    parts.rooms.selectTab(section === 'page' ? page.id : site.id, page.id);
  }
  parts.show(view === 'layer' ? view : 'websites');
  return true;
}
