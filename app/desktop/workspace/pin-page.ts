// "Webseite manuell hinzufügen": a page gets its chat without any browser.
import { publicChats } from '../../shared/chat/sync-contexts.ts';
import { UserError } from '../../shared/user-error.ts';
import type { Chat } from '../chat/chat-area.ts';
import type { ChatRooms } from '../chat/rooms.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { isExcluded } from '../settings/excluded-hosts.ts';
import type { ChangeSettings } from '../settings/save-settings.ts';
import type { ConfirmPage } from '../website/page-confirmation.ts';
import { answer, type HandlersOf, textOr } from '../windows/handlers.ts';

export function createPinRequest(parts: {
  readonly config: AppSettings;
  readonly rooms: ChatRooms;
  readonly chat: Pick<Chat, 'hidden'>;
  confirmPage: ConfirmPage;
  /** The chats may be minimised, behind another pane, or in a window of their own. */
  showChats(): void;
  readonly change: ChangeSettings;
}): HandlersOf<'add-page'> {
  const { config, rooms } = parts;
  return {
    'add-page': {
      check: textOr({ ok: false }),
      run: (typed) =>
        answer(async () => {
          const checked = await parts.confirmPage(typed);
          if (!checked.ok) return checked;
          // Banks have none: the cursor would wait in another page's chat.
          const room = publicChats(checked.url)?.page;
          if (!room) throw new UserError('Dieser Chat ist nicht verfügbar.');
          if (isExcluded(room.host, config.excluded)) {
            throw new UserError('Diese Domain ist in den Einstellungen ausgeschlossen.');
          }
          // It would stand in the list, and its chat would not open.
          if (parts.chat.hidden().has(checked.url)) {
            throw new UserError('Schalte die Sichtbarkeit dieser Seite ein, um sie zu öffnen.');
          }
          const page = { url: checked.url, title: room.host };
          parts.change({ manualPages: [...new Map(rooms.manualPages).set(room.id, page).values()] });
          rooms.manualPages.set(room.id, page);
          rooms.sessionPages.delete(room.id);
          rooms.rebuild();
          rooms.selectRoom(room.id);
          parts.showChats();
          const marks = checked.websiteProtected ? { websiteProtected: true, contentRead: false } : {};
          return { ok: true, url: checked.url, ...marks };
        }),
    },
  };
}
