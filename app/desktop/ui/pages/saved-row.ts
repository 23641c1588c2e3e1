// A page that somebody keeps. Where it is among the pages of this device, it tells what goes on there.
import { html, type TemplateResult } from 'lit-html';
import { keepCursor } from '../../../page/kit/cursor.ts';
import { drawOnHover } from '../../../page/kit/draw-on-hover.ts';
import { icon } from '../../../page/kit/icon.ts';
import { bareAddress, mark, placed } from '../../../page/kit/place.ts';
import { t } from '../../../page/texts.ts';
import type { BrowserTabRow } from '../../../shared/app-state.ts';
import { MANUAL } from '../../../shared/browsers/browser-groups.ts';
import type { SavedPageView } from '../../../shared/pages/saved-pages.ts';
import { wishToTalk } from '../ground/wish-to-talk.ts';
import { displayOf, pathBelow } from './list-model.ts';
import { ask } from './list-request.ts';
import { hindrance, needsOf, type Rows, rowLine, unreadBadge } from './row-line.ts';

export interface SavedRows extends Rows {
  /** The page of this device that stands behind a saved page. */
  tabOf(page: SavedPageView): BrowserTabRow | undefined;
  /** The address whose chat is open, as saved pages are written. */
  readonly open: string;
  showOptions(button: HTMLElement, page: SavedPageView): void;
}

function eye({ visible }: BrowserTabRow, { manualIds }: SavedPageView, name: string): TemplateResult {
  const title = visible ? t('Unsichtbar machen') : t('Sichtbar machen');
  const toggle = async (event: Event) => {
    const button = event.currentTarget as HTMLButtonElement;
    button.disabled = true;
    for (const tabId of manualIds) await ask('tab-visibility', { browserId: MANUAL, tabId, visible: !visible });
    button.disabled = false;
  };
  return html`<button type="button" class="btn icon small" title=${title} aria-label=${`${title}: ${name}`}
    data-on=${visible} @mousedown=${keepCursor} @click=${toggle}>${icon(visible ? 'eye' : 'eyeoff')}</button>`;
}

function buttons(page: SavedPageView, tab: BrowserTabRow | undefined, rows: SavedRows): TemplateResult {
  const { url, title } = page;
  const { name } = displayOf(page);
  const more = t('Webseitenoptionen');
  return html`${rows.panes.draw({ url, title, name, disabled: false })}
    ${tab ? eye(tab, page, name) : ''}
    <button type="button" class="btn icon small" title=${more} aria-label=${`${more}: ${name}`} aria-haspopup="menu"
      @click=${(event: Event) => rows.showOptions(event.currentTarget as HTMLElement, page)}>${icon('more')}</button>`;
}

export function savedNeeds(page: SavedPageView, rows: SavedRows): unknown[] {
  const tab = rows.tabOf(page);
  const { panes, shown, open } = rows;
  const own = [page, open === page.url];
  return tab
    ? [...own, ...needsOf(tab, rows)]
    : [...own, shown('chat', page.url), shown('layer', page.url), panes.busy()];
}

/** A chat's address has no search, a saved page may have one. */
export function isOpenPage(page: SavedPageView, { tabOf, state, open }: SavedRows): boolean {
  const tab = tabOf(page);
  return tab?.pageId ? tab.pageId === state.selectedPage : open === page.url;
}

export function savedRow(page: SavedPageView, rows: SavedRows): TemplateResult {
  const { url, title } = page;
  const display = displayOf(page);
  const tab = rows.tabOf(page);
  const path = pathBelow(display);
  const host = new URL(url).hostname;
  const isSelected = isOpenPage(page, rows);
  const open = async () => {
    const wish = wishToTalk(url);
    if (await ask('open-page', { url, title })) rows.chosen(wish);
  };
  return html`<li class="room placed ${isSelected ? 'here' : ''} ${tab && (tab.excluded || !tab.visible) ? 'off' : ''}" ${placed(host)} data-page=${url}>
    ${mark(host, isSelected ? 'here' : '')}
    <button type="button" class="go" title=${display.fullAddress} aria-current=${isSelected ? 'true' : 'false'} @click=${open}>
      <span class="name cut" dir="auto">${display.name}</span>
      ${
        tab
          ? rowLine(tab, display, hindrance(tab, rows.state), rows)
          : html`<span class="line2"><span class="cut ${path ? 'path' : ''}">${path || bareAddress(display.address)}</span></span>`
      }
    </button>
    ${tab ? unreadBadge(tab, rows) : ''}
    <span class="acts">${drawOnHover(isSelected, () => buttons(page, tab, rows))}</span>
  </li>`;
}
