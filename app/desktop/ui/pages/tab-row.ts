// A browser's tab: what goes on there, and what one can do about it.
import { html, type TemplateResult } from 'lit-html';
import { keepCursor } from '../../../page/kit/cursor.ts';
import { drawOnHover } from '../../../page/kit/draw-on-hover.ts';
import { icon } from '../../../page/kit/icon.ts';
import { wordsOf } from '../../../page/kit/label.ts';
import { type MenuEntry, openMenu } from '../../../page/kit/options-menu.ts';
import { hostInitial, placed } from '../../../page/kit/place.ts';
import { toast } from '../../../page/kit/toast.ts';
import { t } from '../../../page/texts.ts';
import type { AppState, BrowserTabRow } from '../../../shared/app-state.ts';
import { wishToTalk } from '../ground/wish-to-talk.ts';
import { displayOf, isPrivate, type ListedGroup, roomOf } from './list-model.ts';
import { ask } from './list-request.ts';
import { hindrance, needsOf, type Rows, rowLine, unreadBadge } from './row-line.ts';

/** What the rows of tabs can do with favourites. */
export interface TabRows extends Rows {
  markTab(tab: BrowserTabRow): Promise<void>;
}

/** The two halves of this text stand in the row's two lines. */
const protection = () => t('Geschützter Bereich · immer deaktiviert').split(' · ');

/** Why there are no figures; nothing when there are. */
function trouble(tab: BrowserTabRow, state: AppState): string | undefined {
  if (isPrivate(tab)) return protection()[1];
  if (tab.permanentHidden && !tab.excluded) return t('Dauerhaft unsichtbar');
  return hindrance(tab, state) ?? (roomOf(state.rooms, tab.pageId) ? undefined : t('Chat nicht geöffnet'));
}

/** Why a press on the row opens nothing; nothing when it opens. A bank has no chat, and yet a Second Layer. */
function refusal(tab: BrowserTabRow, state: AppState): string | undefined {
  if (isPrivate(tab)) return t('Geschützter Bereich · immer deaktiviert');
  if (tab.excluded) return t('Diese Domain ist in den Einstellungen ausgeschlossen.');
  if (roomOf(state.rooms, tab.pageId)) return undefined;
  if (!tab.visible) return t('Schalte das Auge ein, um diesen Chat zu öffnen.');
  return state.paused ? t('Setze die Chats oben mit „Fortsetzen“ fort.') : undefined;
}

/** A hidden tab isn't opened itself, but its page may be: in another tab or browser, it can be visible. */
const asTab = (group: ListedGroup, { id, visible }: BrowserTabRow) =>
  visible ? { browserId: group.id, tabId: id } : {};

async function select(group: ListedGroup, tab: BrowserTabRow, { state, chosen }: Rows): Promise<void> {
  const why = refusal(tab, state);
  const { url, title } = tab;
  if (why) return void toast(why);
  const wish = wishToTalk(url);
  if (await ask('open-page', { url, title, ...asTab(group, tab) })) chosen(wish);
}

const options = (tab: BrowserTabRow, { markTab }: TabRows): MenuEntry[] => [
  { label: wordsOf(t('☆ Favorit speichern / entfernen')), sign: 'star', run: () => markTab(tab) },
  {
    label: tab.permanentHidden ? t('Dauerhaftes Ausblenden aufheben') : t('Seite dauerhaft ausblenden'),
    sign: tab.permanentHidden ? 'eye' : 'eyeoff',
    run: () => ask('hide-page', { url: tab.url, hidden: !tab.permanentHidden }),
  },
];

function buttons(group: ListedGroup, tab: BrowserTabRow, rows: TabRows): TemplateResult {
  const closed = isPrivate(tab);
  const { name } = displayOf(tab);
  const eye = tab.permanentHidden
    ? t('Dauerhaftes Ausblenden aufheben')
    : tab.visible
      ? t('Unsichtbar machen')
      : t('Sichtbar machen');
  const more = t('Seite dauerhaft ausblenden oder wieder freigeben');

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
    ...(group.controls ? asTab(group, tab) : {}),
  };
  return html`
      ${rows.panes.draw(source)}
      <button type="button" class="btn icon small" title=${eye} aria-label=${`${eye}: ${name}`} data-on=${tab.visible && !closed}
        ?disabled=${closed} @mousedown=${keepCursor} @click=${toggle}>${icon(tab.visible ? 'eye' : 'eyeoff')}</button>
      <button type="button" class="btn icon small" title=${more} aria-label=${`${more}: ${name}`} aria-haspopup="menu" ?disabled=${closed}
        @click=${(event: Event) => openMenu(event.currentTarget as HTMLElement, options(tab, rows))}>${icon('more')}</button>`;
}

export const tabNeeds = (group: ListedGroup, tab: BrowserTabRow, rows: Rows): unknown[] => [
  group.id,
  group.controls,
  ...needsOf(tab, rows),
];

/** Whatever the rows of a group are drawn from, for all of them at once. */
export function groupNeeds({ id, controls, tabs }: ListedGroup, rows: Rows): unknown[] {
  const { state, stats, panes } = rows;
  const { chatDisabled, rooms, connected, paused, selectedPage, sending } = state;
  const met = tabs.flatMap(({ pageId, siteId }) => [roomOf(rooms, pageId), roomOf(rooms, siteId)?.unread]);
  const own = [sending?.unsent.join(), panes.signature()];
  return [id, controls, tabs, chatDisabled, connected, paused, selectedPage, stats, ...own, ...met];
}

export const isOpenTab = ({ pageId }: BrowserTabRow, { state }: Rows): boolean =>
  pageId !== null && pageId === state.selectedPage;

export function tabRow(group: ListedGroup, tab: BrowserTabRow, rows: TabRows): TemplateResult {
  const { state } = rows;
  const closed = isPrivate(tab);
  const display = displayOf(tab);
  const isTakingPart = tab.visible && !tab.excluded && !closed;
  const isSelected = isOpenTab(tab, rows);
  const hint = closed
    ? t(
        'Persönliche Konto-, Mail- und Bankbereiche bleiben immer deaktiviert. Nur die öffentliche Hauptseite wird angezeigt.',
      )
    : display.fullAddress;
  return html`<li class="room placed ${isSelected ? 'here' : ''} ${isTakingPart ? '' : 'off'}" ${placed(tab.host)} data-tab=${tab.id}>
    <span class="mark ${closed ? 'off' : ''} ${isSelected ? 'here' : ''}" aria-hidden="true">${closed ? icon('lock', 's') : hostInitial(tab.host)}</span>
    <button type="button" class="go" title=${hint} aria-current=${isSelected ? 'true' : 'false'} ?disabled=${closed}
      @click=${() => select(group, tab, rows)}>
      <span class="name cut" dir="auto">${closed ? `${protection()[0]} · ${tab.host}` : display.name}</span>
      ${rowLine(tab, display, trouble(tab, state), rows)}
    </button>
    ${unreadBadge(tab, rows)}
    <span class="acts">${drawOnHover(isSelected, () => buttons(group, tab, rows))}</span>
  </li>`;
}
