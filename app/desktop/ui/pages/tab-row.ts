// A browser's tab, or a page that was added by hand: what goes on there, and what one can do about it.
import { html, type TemplateResult } from 'lit-html';
import type { AppState, BrowserTabRow } from '../../../shared/app-state.ts';
import { MANUAL } from '../../../shared/browsers/browser-groups.ts';
import { count, unreadWords } from '../../../shared/page/kit/count.ts';
import { icon } from '../../../shared/page/kit/icon.ts';
import { type MenuEntry, openMenu } from '../../../shared/page/kit/options-menu.ts';
import { letter, placed } from '../../../shared/page/kit/place.ts';
import { toast } from '../../../shared/page/kit/toast.ts';
import { whenTouched } from '../../../shared/page/kit/when-touched.ts';
import { t } from '../i18n/runtime.ts';
import { displayOf, isPrivate, type ListedGroup, pathBelow, roomOf, unreadOf } from './list-model.ts';
import { ask } from './list-request.ts';
import type { PaneButtons } from './pane-buttons.ts';

/** What the dashboard knows of a Second Layer. */
export type PageFigures = Readonly<Record<string, { readonly online?: number; readonly posts?: number }>>;

/** Its two halves stand in the row's two lines. */
const protection = () => t('Geschützter Bereich · immer deaktiviert').split(' · ');

type Shown = ReturnType<PaneButtons['shown']>;

/** What all rows of one drawing share. */
export interface Rows {
  readonly state: AppState;
  readonly stats: PageFigures;
  readonly panes: PaneButtons;
  readonly shown: Shown;
  /** A row has opened its page. */
  chosen(): void;
}

/** Why there are no figures; nothing when there are. */
function trouble(tab: BrowserTabRow, state: AppState): string | undefined {
  if (isPrivate(tab)) return protection()[1];
  if (tab.excluded) return t('Domain ausgeschlossen');
  if (tab.permanentHidden) return t('Dauerhaft unsichtbar');
  if (!tab.visible) return t('Unsichtbar');
  if (state.paused) return t('Pausiert');
  if (!state.connected) return t('Offline');
  return roomOf(state.rooms, tab.pageId) ? undefined : t('Chat nicht geöffnet');
}

/** The figures in words, for the tooltip. */
function explanation(tab: BrowserTabRow, state: AppState, stats: PageFigures): string {
  if (isPrivate(tab)) return t('Keine privaten URLs, Titel oder Community-Anwesenheit werden verwendet.');
  const { online, posts } = stats[tab.layerId ?? ''] ?? {};
  const accounts =
    online === undefined
      ? t('noch nicht geladen')
      : online === 1
        ? t('1 angemeldetes Konto sichtbar')
        : t('{count} angemeldete Konten sichtbar', { count: count(online) });
  const written =
    posts === 1 ? t('1 Beitrag') : posts === undefined ? '' : t('{count} Beiträge', { count: count(posts) });
  const chat = t('Chat: {chat} online', { chat: count(roomOf(state.rooms, tab.pageId)?.count ?? 0) });
  return [chat, `${t('Second Layer')}: ${accounts}`, written].filter(Boolean).join(' · ');
}

/** Its signs are written out: as parts of their own they would slow a list of 500 rows. What isn't known has no place. */
function figures(tab: BrowserTabRow, { state, stats, shown }: Rows): TemplateResult {
  const chat = count(roomOf(state.rooms, tab.pageId)?.count ?? 0);
  const { online, posts } = stats[tab.layerId ?? ''] ?? {};
  // Bare figures tell nothing to who can't see their signs.
  return html`<span class="sr">${online === undefined ? t('{count} online', { count: chat }) : explanation(tab, state, stats)}</span
  ><span class="figures" aria-hidden="true"
    ><span class=${shown('chat', tab.url) ? 'on' : ''}><svg class="i" aria-hidden="true"><use href="#i-chat"></use></svg>${chat}</span
    >${online === undefined ? '' : html`<span class=${shown('layer', tab.url) ? 'on' : ''}><svg class="i" aria-hidden="true"><use href="#i-layer"></use></svg>${count(online)}</span>`}${
      posts === undefined
        ? ''
        : html`<span><svg class="i" aria-hidden="true"><use href="#i-posts"></use></svg>${count(posts)}</span>`
    }</span>`;
}

/** Why a press on the row opens nothing; nothing when it opens. */
function refusal(group: ListedGroup, tab: BrowserTabRow, state: AppState): string | undefined {
  if (isPrivate(tab)) return t('Geschützter Bereich · immer deaktiviert');
  if (tab.excluded) return t('Diese Domain ist in den Einstellungen ausgeschlossen.');
  if (group.id === MANUAL || roomOf(state.rooms, tab.pageId)) return undefined;
  if (!tab.visible) return t('Schalte das Auge ein, um diesen Chat zu öffnen.');
  if (state.paused) return t('Setze die Chats oben mit „Fortsetzen“ fort.');
  return t('Dieser Chat ist derzeit nicht verfügbar.');
}

async function select(group: ListedGroup, tab: BrowserTabRow, { state, chosen }: Rows): Promise<void> {
  const why = refusal(group, tab, state);
  const { url, title, id } = tab;
  if (why) toast(why);
  else if (await ask('open-page', { url, title, browserId: group.id, tabId: id })) chosen();
}

function options(group: ListedGroup, { id, url, permanentHidden }: BrowserTabRow): MenuEntry[] {
  const entries: MenuEntry[] = [
    {
      label: permanentHidden ? t('Dauerhaftes Ausblenden aufheben') : t('Seite dauerhaft ausblenden'),
      run: () => ask('hide-page', { url, hidden: !permanentHidden }),
    },
  ];
  if (group.id === MANUAL)
    entries.push({ label: t('Manuelle Webseite entfernen'), run: () => ask('remove-page', String(id)) });
  return entries;
}

function buttons(group: ListedGroup, tab: BrowserTabRow, panes: PaneButtons): TemplateResult {
  const closed = isPrivate(tab);
  const { name } = displayOf(tab);
  const eye = tab.permanentHidden
    ? t('Dauerhaftes Ausblenden aufheben')
    : tab.visible
      ? t('Unsichtbar machen')
      : t('Sichtbar machen');
  const more =
    group.id === MANUAL
      ? t('Manuelle Webseite entfernen oder Sichtbarkeit ändern')
      : t('Seite dauerhaft ausblenden oder wieder freigeben');

  const toggle = async (event: Event) => {
    const button = event.currentTarget as HTMLButtonElement;
    button.disabled = true;
    await ask('tab-visibility', { browserId: group.id, tabId: tab.id, visible: !tab.visible });
    button.disabled = closed;
  };
  const source = {
    url: tab.url,
    title: tab.title,
    name,
    disabled: closed,
    ...(group.controls ? { browserId: group.id, tabId: tab.id } : {}),
  };
  return html`
      ${panes.draw(source)}
      <button type="button" class="btn icon small" title=${eye} aria-label=${`${eye}: ${name}`} aria-pressed=${tab.visible && !closed}
        ?disabled=${closed} @click=${toggle}>${icon(tab.visible ? 'eye' : 'eyeoff')}</button>
      <button type="button" class="btn icon small" title=${more} aria-label=${`${more}: ${name}`} aria-haspopup="menu" ?disabled=${closed}
        @click=${(event: Event) => openMenu(event.currentTarget as HTMLElement, options(group, tab))}>${icon('more')}</button>`;
}

/** Whatever a row is drawn from: as long as all of it is the same, the row stands as it is. */
export const needs = (group: ListedGroup, tab: BrowserTabRow, { state, stats, panes, shown }: Rows): unknown[] => [
  tab,
  group.id,
  group.controls,
  roomOf(state.rooms, tab.pageId),
  roomOf(state.rooms, tab.siteId)?.unread,
  state.connected,
  state.paused,
  tab.pageId !== null && tab.pageId === state.selectedPage,
  stats[tab.layerId ?? ''],
  shown('chat', tab.url),
  shown('layer', tab.url),
  panes.busy(),
];

export function tabRow(group: ListedGroup, tab: BrowserTabRow, rows: Rows): TemplateResult {
  const { state, stats, panes } = rows;
  const closed = isPrivate(tab);
  const display = displayOf(tab);
  const { name, address, fullAddress } = display;
  const path = closed ? '' : pathBelow(display);
  const shown = tab.visible && !tab.excluded && !closed;
  const here = tab.pageId !== null && tab.pageId === state.selectedPage;
  const unread = unreadOf(tab, state.rooms);
  const status = trouble(tab, state);
  const openUnread = () => {
    const { pageId: page, siteId } = tab;
    const room = roomOf(state.rooms, page)?.unread ? page : siteId;
    if (page && room) void ask('chat-tab', { room, page, background: true });
  };
  const hint = closed
    ? t(
        'Persönliche Konto-, Mail- und Bankbereiche bleiben immer deaktiviert. Nur die öffentliche Hauptseite wird angezeigt.',
      )
    : fullAddress;
  return html`<li class="room placed ${here ? 'here' : ''} ${shown ? '' : 'off'}" ${placed(tab.host)} data-tab=${tab.id}>
    <span class="mark ${closed ? 'off' : ''} ${here ? 'here' : ''}" aria-hidden="true">${closed ? icon('lock', 's') : letter(tab.host)}</span>
    <button type="button" class="go" title=${hint} aria-current=${here ? 'true' : 'false'} ?disabled=${closed}
      @click=${() => select(group, tab, rows)}>
      <span class="name cut" dir="auto">${closed ? `${protection()[0]} · ${tab.host}` : name}</span>
      <span class="line2" title=${explanation(tab, state, stats)}><span class="cut ${path ? 'path' : ''}">${path || (status ?? address)}</span>${status === undefined ? figures(tab, rows) : path && html`<span class="why">${status}</span>`}</span>
    </button>
    <button type="button" class="unread" ?hidden=${!unread} aria-label=${unreadWords(unread)} title=${t('Ungelesenen Chat als Reiter im Hintergrund öffnen')}
      @click=${openUnread}>${count(unread)}</button>
    <span class="acts">${whenTouched(here, () => buttons(group, tab, panes))}</span>
  </li>`;
}
