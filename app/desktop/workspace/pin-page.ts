// "Webseite manuell hinzufügen": a page gets its chat without any browser.
import { roomFor } from '../../shared/addresses/urls.ts';
import { UserError } from '../../shared/user-error.ts';
import type { ChatRooms } from '../chat/rooms.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { isExcluded } from '../settings/excluded-hosts.ts';
import type { ConfirmPage } from '../website/page-confirmation.ts';
import { failure, type HandlersOf, textOr } from '../windows/handlers.ts';

export function createPinRequest(parts: {
  readonly config: AppSettings;
  readonly rooms: ChatRooms;
  confirmPage: ConfirmPage;
  save(): void;
}): HandlersOf<'add-page'> {
  const { config, rooms } = parts;
  return {
    'add-page': {
      check: textOr({ ok: false }),
      async run(typed) {
        const checked = await parts.confirmPage(typed);
        if (!checked.ok) return checked;
        const room = roomFor(checked.url);
        if (!room) {
          return failure(new UserError('Bitte eine öffentliche Webadresse eingeben, zum Beispiel beispiel.de.'));
        }
        if (isExcluded(room.host, config.excluded)) {
          return failure(new UserError('Diese Domain ist in den Einstellungen ausgeschlossen.'));
        }
        rooms.sessionPages.delete(room.id);
        rooms.manualPages.set(room.id, { url: checked.url, title: room.host });
        config.manualPages = [...rooms.manualPages.values()];
        parts.save();
        rooms.rebuild();
        rooms.selectRoom(room.id);
        const marks = checked.websiteProtected ? { websiteProtected: true, contentRead: false } : {};
        return { ok: true, url: checked.url, ...marks };
      },
    },
  };
}
