// The open website chats, as tabs of the top bar. The main process keeps them; this only draws.
import { html, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { count, unreadWords } from '../../../page/kit/count.ts';
import type { CursorWish } from '../../../page/kit/cursor.ts';
import { icon } from '../../../page/kit/icon.ts';
import { mark, placed } from '../../../page/kit/place.ts';
import { t } from '../../../page/texts.ts';
import { format } from '../../../shared/addresses/site-presentation.ts';
import type { AppState, ListedChatTab } from '../../../shared/app-state.ts';
import { request } from '../ground/bridge.ts';
import { unsentMark } from '../ground/tell-unsent.ts';
import { wishToTalk } from '../ground/wish-to-talk.ts';
import { tabNames } from '../pages/list-model.ts';
import { titleOf } from './scope-texts.ts';

const UNKNOWN = { name: '', fullAddress: '', restricted: false };

/** `write` brings the cursor once the chat is there: before that, the first letters would stand in another one. */
export function chatTabs(
  { chatTabs: tabs, rooms, selected, selectedPage }: AppState,
  write: (wish: CursorWish) => void,
): unknown {
  const places = tabs.map(({ page, room }) => rooms.find(({ id }) => id === page || id === room));
  const displays = tabs.map((tab, index) => {
    const url = places[index]?.url;
    return url === undefined ? UNKNOWN : format(url, titleOf(tab));
  });
  const names = tabNames(displays);
  return repeat(tabs, ({ id }) => id, tab);

  function tab({ id, room, page, scope, unread }: ListedChatTab, index: number): TemplateResult {
    const place = places[index];
    const display = displays[index] ?? UNKNOWN;
    const site = (scope === 'site' ? display.name : names[index]) || t('Webseiten-Chat');
    const active = room === selected && page === selectedPage;
    const whole = scope === 'site';
    const host = place?.host ?? '';
    const ask = (close: boolean) => () => {
      const wish = close ? undefined : wishToTalk(place?.url ?? '', scope);
      void request('chat-tab', close ? { id, close } : { id }).then(
        () => wish && write(wish),
        () => {
          // The next snapshot draws the row as it is.
        },
      );
    };
    return html`<div class="layer-tab website-chat-tab placed ${active ? 'active' : ''}" ${placed(host)}>
      <button type="button" aria-pressed=${active} ?disabled=${display.restricted}
        title=${whole ? t('Gesamtchat: {site}', { site }) : t('Webseitenchat: {site}', { site })} @click=${ask(false)}>
        ${mark(host, `s ${active ? 'here' : ''} ${whole ? 'whole' : ''}`)}<span class="cut">${site}</span>
        ${unread ? html`<span class="n" aria-hidden="true">· ${count(unread)}</span><span class="sr">${unreadWords(unread)}</span>` : ''}
        ${unsentMark(`chat:${room}`)}
      </button>
      <button type="button" class="btn icon small" title=${t('Chat-Reiter schließen')}
        aria-label=${t('{site} schließen', { site })} @click=${ask(true)}>${icon('close')}</button>
    </div>`;
  }
}
