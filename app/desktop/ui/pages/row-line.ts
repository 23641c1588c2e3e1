// The second line of a row: where a page is, and what goes on there.
import { html, type TemplateResult } from 'lit-html';
import { count, counted, unreadWords } from '../../../page/kit/count.ts';
import type { CursorWish } from '../../../page/kit/cursor.ts';
import { t } from '../../../page/texts.ts';
import type { PageDisplay } from '../../../shared/addresses/site-presentation.ts';
import type { AppState, BrowserTabRow } from '../../../shared/app-state.ts';
import { isUnsent, unsentMark } from '../ground/tell-unsent.ts';
import { isPrivate, pathBelow, roomOf, unreadOf } from './list-model.ts';
import { ask } from './list-request.ts';
import type { PaneButtons } from './pane-buttons.ts';

/** What the dashboard knows of a Second Layer. */
export type PageFigures = Readonly<Record<string, { readonly online?: number; readonly posts?: number }>>;

/** What all rows of one drawing share. */
export interface Rows {
  readonly state: AppState;
  readonly stats: PageFigures;
  readonly panes: PaneButtons;
  readonly shown: ReturnType<PaneButtons['shown']>;
  /** A row has opened its page. `wish` is that of the press. */
  chosen(wish: CursorWish): void;
}

/** Whether another tab or browser keeps the chat open: anyone who closed this eye is seen there all the same. */
const isSeenElsewhere = ({ excluded, pageId, visible }: BrowserTabRow, { chatDisabled, rooms }: AppState): boolean =>
  !visible && !excluded && !chatDisabled && roomOf(rooms, pageId) !== undefined;

/** Why nobody meets there at the moment; nothing when they may. */
export function hindrance(tab: BrowserTabRow, state: AppState): string | undefined {
  const { paused, connected } = state;
  if (tab.excluded) return t('Domain ausgeschlossen');
  if (isSeenElsewhere(tab, state)) return t('Anderswo noch sichtbar');
  if (!tab.visible) return t('Unsichtbar');
  if (paused) return t('Pausiert');
  return connected ? undefined : t('Offline');
}

/** The figures in words, for the tooltip. */
function explanation(tab: BrowserTabRow, { state, stats }: Rows): string {
  if (isPrivate(tab)) return t('Keine privaten URLs, Titel oder Community-Anwesenheit werden verwendet.');
  if (isSeenElsewhere(tab, state)) return t('Ein anderer Tab oder Browser zeigt dich auf dieser Seite noch.');
  const { online, posts } = stats[tab.layerId ?? ''] ?? {};
  const accounts =
    online === undefined
      ? t('noch nicht geladen')
      : counted(online, '1 angemeldetes Konto sichtbar', '{count} angemeldete Konten sichtbar');
  const written = posts === undefined ? '' : counted(posts, '1 Beitrag', '{count} Beiträge');
  const chat = t('Chat: {chat} online', { chat: count(roomOf(state.rooms, tab.pageId)?.count ?? 0) });
  return [chat, `${t('Second Layer')}: ${accounts}`, written].filter(Boolean).join(' · ');
}

/** The signs are written out, as parts of their own would slow a list of 500 rows. Unknown figures are left out. */
function figures(tab: BrowserTabRow, rows: Rows): TemplateResult {
  const { state, stats, shown } = rows;
  const chat = count(roomOf(state.rooms, tab.pageId)?.count ?? 0);
  const { online, posts } = stats[tab.layerId ?? ''] ?? {};
  // Bare figures tell nothing to people who can't see their signs.
  return html`<span class="sr">${online === undefined ? t('{count} online', { count: chat }) : explanation(tab, rows)}</span
  ><span class="figures" aria-hidden="true"
    ><span class=${shown('chat', tab.url) ? 'on' : ''}><svg class="i" aria-hidden="true"><use href="#i-chat"></use></svg>${chat}</span
    >${online === undefined ? '' : html`<span class=${shown('layer', tab.url) ? 'on' : ''}><svg class="i" aria-hidden="true"><use href="#i-layer"></use></svg>${count(online)}</span>`}${
      posts === undefined
        ? ''
        : html`<span><svg class="i" aria-hidden="true"><use href="#i-posts"></use></svg>${count(posts)}</span>`
    }</span>`;
}

/** The drafts that may lie in one of a tab's chats, beside the page or on its board. */
const draftsOf = ({ pageId, siteId }: BrowserTabRow) =>
  [pageId, siteId].flatMap((room) => (room ? [`chat:${room}`, `layer-chat:${room}`] : []));

/** The figures follow the address, unless `trouble` says why there are none. */
export function rowLine(
  tab: BrowserTabRow,
  display: PageDisplay,
  trouble: string | undefined,
  rows: Rows,
): TemplateResult {
  const path = isPrivate(tab) ? '' : pathBelow(display);
  const unsent = unsentMark(...draftsOf(tab));
  return html`<span class="line2" title=${explanation(tab, rows)}><span class="cut ${path ? 'path' : ''}">${path || (trouble ?? display.address)}</span>${
    unsent || (trouble === undefined ? figures(tab, rows) : path && html`<span class="why">${trouble}</span>`)
  }</span>`;
}

/** How much is new there; a press opens that chat in the background. */
export function unreadBadge(tab: BrowserTabRow, { state }: Rows): TemplateResult {
  const unread = unreadOf(tab, state.rooms);
  const open = () => {
    const { pageId: page, siteId } = tab;
    const room = roomOf(state.rooms, page)?.unread ? page : siteId;
    if (page && room) void ask('chat-tab', { room, page, background: true });
  };
  return html`<button type="button" class="unread" ?hidden=${!unread} aria-label=${unreadWords(unread)} title=${t('Ungelesenen Chat als Reiter im Hintergrund öffnen')}
      @click=${open}>${count(unread)}</button>`;
}

/** Whatever a tab's line and badge are drawn from: as long as all of it is the same, the row stands as it is. */
export const needsOf = (tab: BrowserTabRow, { state, stats, panes, shown }: Rows): unknown[] => [
  tab,
  roomOf(state.rooms, tab.pageId),
  roomOf(state.rooms, tab.siteId)?.unread,
  state.chatDisabled,
  state.connected,
  state.paused,
  tab.pageId !== null && tab.pageId === state.selectedPage,
  stats[tab.layerId ?? ''],
  isUnsent(...draftsOf(tab)),
  shown('chat', tab.url),
  shown('layer', tab.url),
  panes.busy(),
];
