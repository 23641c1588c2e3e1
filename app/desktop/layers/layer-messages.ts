// The website chat beside a Second Layer: what is shown of it, and writing in it.
import type { WindowKey } from '../../shared/app-state.ts';
import { checkedText, requestIn } from '../../shared/chat/checked-text.ts';
import { fieldsOf, isRecord } from '../../shared/is-record.ts';
import { UserError } from '../../shared/user-error.ts';
import type { Chat } from '../chat/chat-area.ts';
import type { ChatLink } from '../chat/chat-link.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { answer, type HandlersOf, unchecked } from '../windows/handlers.ts';
import type { ActiveViews } from './layer-views.ts';

export interface LayerMessageParts {
  readonly config: Pick<AppSettings, 'chatDisabled' | 'anonymous'>;
  readonly chat: { readonly link: Pick<ChatLink, 'connected' | 'send'> } & Pick<Chat, 'store' | 'isReading'>;
  readonly views: ActiveViews;
  refreshPresence(): void;
  push(): void;
}

export function createLayerMessages(
  parts: LayerMessageParts,
): HandlersOf<'layer-chat' | 'send-layer-message' | 'send-layer-site-message'> {
  const { config, chat, views } = parts;

  function chatsIn(key: WindowKey) {
    const view = views.get(key);
    const { chats, scope } = view;
    if (!chats || !views.chatAllowed(view) || !chat.link.connected) {
      throw new UserError('Der Webseiten-Chat ist gerade nicht verbunden.');
    }
    return { ...chats, inScope: chats[scope] };
  }

  return {
    'layer-chat': unchecked((value, key) => {
      const view = views.get(key);
      const { visible, newest, since, scope } = fieldsOf(value);
      view.chatShown = visible === true;
      view.newestShown = newest !== false;
      if (scope === 'page' || scope === 'site') view.scope = scope;
      const room = view.chats?.[view.scope].id ?? '';
      // Messages that came since then were out of sight, although their room counted as read.
      if (view.chatShown && !view.newestShown && typeof since === 'string' && !chat.isReading(room)) {
        chat.store.unreadSince(room, since);
      }
      views.markRead(key);
      parts.push();
      parts.refreshPresence();
      return { ok: true };
    }),
    'send-layer-message': unchecked((value, key) =>
      answer(async () => {
        if (config.chatDisabled) throw new UserError('Webseiten-Chats sind ausgeschaltet.');
        const { page, site, inScope } = chatsIn(key);
        const { text, room } = isRecord(value) ? value : { text: value, room: inScope.id };
        // Words that waited their turn still go where they were written.
        const meant = [page, site].find(({ id }) => id === room);
        if (!meant) throw new UserError('Die Webseite wurde gewechselt. Bitte erneut senden.');
        const words = { text: checkedText(text), ...requestIn(value) };
        await chat.link.send({ type: 'chat', room: meant.id, ...words, context: { url: meant.url } });
        return { ok: true as const };
      }),
    ),
    'send-layer-site-message': unchecked((value, key) =>
      answer(async () => {
        const { id, url } = chatsIn(key).site;
        if (config.anonymous) throw new UserError('Anonym lesen ist aktiv. Schalte den Modus zuerst aus.');
        const { room, text } = fieldsOf(value);
        // Somebody went to another site while they were typing.
        if (room !== id) throw new UserError('Die Webseite wurde gewechselt. Bitte erneut senden.');
        const words = { text: checkedText(text).trim(), ...requestIn(value) };
        await chat.link.send({ type: 'chat', room: id, ...words, context: { url } });
        return { ok: true as const };
      }),
    ),
  };
}
