// Whoever is elsewhere in the window hears who has written to them. In the conversation that is open, they hear the words.
import { announce } from '../../../page/kit/announce.ts';
import { t } from '../../../page/texts.ts';
import type { Conversation } from '../../../shared/conversations/conversations.ts';
import { nameNow } from '../faces/avatars.ts';
import { conversationName, othersIn } from './conversation-name.ts';

type Reader = { readonly id: string; readonly username: string } | undefined;

/** Takes each list of conversations as it comes. `open` is the one that its reader has in front of them. */
export function createWriterNews(): (items: readonly Conversation[], reader: Reader, open: string) => void {
  let before: { readonly reader: string; readonly unread: ReadonlyMap<string, number> } | undefined;
  return (items, reader, open) => {
    const earlier = before?.reader === reader?.id ? before?.unread : undefined;
    before = reader && {
      reader: reader.id,
      unread: new Map(items.map(({ id, unread }) => [id, Number(unread)])),
    };
    // Another window of ours may have the keyboard, and for all other programs there are notifications.
    if (!earlier || !document.hasFocus()) return;
    for (const item of items) {
      const isNew = Number(item.unread) > (earlier.get(item.id) ?? 0);
      if (!isNew || item.muted || item.status === 'invited' || item.id === open) continue;
      const name = conversationName(item, reader?.username);
      const [other] = othersIn(item.members, reader?.username);
      if (item.type === 'dm') announce(t('{name} hat dir geschrieben.', { name: nameNow(other ?? {}, name) }));
      else announce(t('Neue Nachricht in {name}.', { name }));
    }
  };
}
