// Leads from a page's Second Layer to its website chat, and back.
import type { WindowKey } from '../../shared/app-state.ts';
import { fieldsOf } from '../../shared/is-record.ts';
import { UserError } from '../../shared/user-error.ts';
import { place } from '../../shared/workspace/dock-layout.ts';
import { nameOf } from '../../shared/workspace/layer-tabs.ts';
import type { ChatRooms } from '../chat/rooms.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { answer, type HandlersOf, unchecked } from '../windows/handlers.ts';
import type { EmbeddedLayers } from './embedded-layers.ts';

/** The website chat that belongs to a window's Second Layer. */
export interface ChatBeside {
  readonly connected: boolean;
  readonly page: { readonly id: string; readonly url: string; readonly host: string };
  readonly site: { readonly id: string };
}

export function createSwitchSurface(parts: {
  readonly config: AppSettings;
  readonly rooms: ChatRooms;
  openLayer: EmbeddedLayers['openLayer'];
  chatBeside(key: WindowKey): ChatBeside | undefined;
  /** Brings the chats from their own window back into the dock. */
  redockChats(): void;
  showMain(pane: 'layer' | 'websites'): void;
  save(): void;
  push(): void;
}): HandlersOf<'switch-surface'> {
  const { config, rooms } = parts;

  function toLayer(url: unknown): void {
    const room = rooms.catalogue.get(rooms.selectedPage ?? '');
    if (!room) throw new UserError('Bitte zuerst einen Webseiten-Chat öffnen.');
    const { layerTarget } = config.workspace;
    const active = layerTarget ? nameOf(layerTarget).url : undefined;
    const pages = room.layerPages.length > 0 ? room.layerPages : [room];
    const page = [url, active].map((wanted) => pages.find((each) => each.url === wanted)).find(Boolean) ?? pages[0];
    if (!page) return;
    // The page is confirmed first; what comes of that stands in the main window.
    void parts.openLayer({ type: 'page', page: { url: page.url, title: page.title || room.title } });
  }

  function toChat(scope: unknown, from: WindowKey): void {
    const chat = parts.chatBeside(from);
    if (!chat?.connected) {
      throw new UserError('Der Webseiten-Chat ist pausiert, unsichtbar oder gerade nicht verbunden.');
    }
    const { page, site } = chat;
    if (!rooms.isGiven(page.id)) {
      rooms.sessionPages.set(page.id, { url: page.url, title: page.host, chatEnabled: true });
      rooms.rebuild();
    }
    if (config.workspace.detached.websites) parts.redockChats();
    place(config.workspace, 'websites');
    rooms.selectTab(scope === 'page' ? page.id : site.id, page.id);
  }

  return {
    'switch-surface': unchecked((value, from) =>
      answer(() => {
        const { to, url, scope } = fieldsOf(value);
        if (to === 'layer') toLayer(url);
        else if (to === 'websites') toChat(scope, from);
        else throw new UserError('Unbekannte Ansicht.');
        parts.save();
        parts.showMain(to);
        parts.push();
        return { ok: true };
      }),
    ),
  };
}
