// Words that didn't go out may stand where nobody looks by now: says where, and leads there.
import { focusedIn } from '../../../page/kit/cursor.ts';
import { toast } from '../../../page/kit/toast.ts';
import { t, tAny } from '../../../page/texts.ts';
import { drafts } from '../ground/drafts.ts';
import { appState } from '../ground/state.ts';
import type { Unsent } from '../ground/tell-unsent.ts';
import { draftPlace } from './draft-place.ts';
import { showSavedDrafts } from './saved-drafts.ts';

/** The draft of the chat in whose field the next letter goes. */
function draftInHand(): string | undefined {
  const { selected, workspace, layers } = appState() ?? {};
  switch (focusedIn(document)?.id) {
    case 'message':
      return `chat:${selected}`;
    case 'community-message':
      return 'global';
    case 'private-message':
      return `private:${workspace?.conversation}`;
    case 'sl-message':
      return layers?.chat ? `layer-chat:${layers.chat[layers.chat.scope].id}` : undefined;
    default:
      return undefined;
  }
}

/** `until` takes the notice away, when the words go out after all. */
export function showUnsent({ key, reason, name = '', isOver = false }: Unsent, until: AbortSignal): void {
  if (until.aborted) return;
  const [, conversation = ''] = /^private:(.+)$/.exec(key) ?? [];
  const place = draftPlace(key, drafts.get(key), appState() ?? { rooms: [] }, new Map([[conversation, name]]));
  const tone = reason ? ({ tone: 'bad' } as const) : {};
  if (!place) {
    if (reason) toast(reason, { ...tone, until });
    return;
  }
  const text = place.name
    ? t('Deine Nachricht an {place} ist nicht gesendet.', { place: place.name })
    : t('Deine Nachricht ist nicht gesendet.');
  const go = () => {
    // What they type next belongs there, and not to the field that they leave, on a board or in a chat. Whoever is there
    // already writes on: without a connection, a field that they leave takes nothing any more.
    if (draftInHand() !== key) (document.activeElement as HTMLElement | null)?.blur();
    return place.go().then(
      (reply) => reply.ok || toast(tAny(reply.error || t('Bitte erneut versuchen.')), { tone: 'bad' }),
      () => toast(t('Bitte erneut versuchen.'), { tone: 'bad' }),
    );
  };
  const action = isOver ? { label: t('Entwürfe'), run: showSavedDrafts } : { label: t('Weiterschreiben'), run: go };
  toast(`${text} ${reason}`.trim(), { ...tone, until, action });
}
