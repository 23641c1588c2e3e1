// The sidebar's list, in groups that fold, move, and open by themselves when somebody writes there.
import { html, noChange, type TemplateResult } from 'lit-html';
import { guard } from 'lit-html/directives/guard.js';
import { repeat } from 'lit-html/directives/repeat.js';
import type { AppState, BrowserTabRow } from '../../../shared/app-state.ts';
import { FAVOURITES } from '../../../shared/browsers/browser-groups.ts';
import { count } from '../../../shared/page/kit/count.ts';
import { firstClickOnly } from '../../../shared/page/kit/first-click.ts';
import { icon } from '../../../shared/page/kit/icon.ts';
import type { Dock } from '../dock/dock.ts';
import { t, tAny } from '../i18n/runtime.ts';
import { appState } from '../state.ts';
import { favouriteRow } from './favourite-row.ts';
import { filtered, type ListedGroup, listedGroups, moved, rowsOf, unreadOf } from './list-model.ts';
import { ask } from './list-request.ts';
import { createPaneButtons } from './pane-buttons.ts';
import { needs, type PageFigures, type Rows, tabRow } from './tab-row.ts';

const SCROLL = 180;
/** Drawing more rows than this is felt between two strokes of a key. */
const LONG = 200;
const TYPING = 400;

/** They come up under the pointer that opens a row. */
const rowButtons = firstClickOnly('.acts');

export interface BrowserList {
  draw(state: AppState, filter: string): TemplateResult;
  setStats(stats: PageFigures | undefined): void;
}

/** `chosen` runs when a row has opened its page. */
export function createBrowserList(dock: Dock, redraw: () => void, chosen: () => void): BrowserList {
  const panes = createPaneButtons(dock, appState, redraw);
  let stats: PageFigures = {};
  let dragged = '';
  let pressed = false;
  let scroll: ReturnType<typeof setTimeout> | undefined;
  /** Folded groups that new messages have opened. */
  const attentive = new Set<string>();
  const unreadGroups = new Set<string>();
  let lastUnread: ReadonlyMap<string, number> = new Map();
  let noticed: AppState | undefined;

  const release = () => {
    if (!pressed) return;
    // After the click, which belongs to the row that was pressed.
    setTimeout(() => {
      pressed = false;
      redraw();
    });
  };
  document.addEventListener('pointerup', release);
  document.addEventListener('pointercancel', release);

  let typing: ReturnType<typeof setTimeout> | undefined;
  let drawnFilter = '';
  document.addEventListener('keydown', () => {
    clearTimeout(typing);
    typing = setTimeout(() => {
      typing = undefined;
      redraw();
    }, TYPING);
  });
  /** A long list waits for a pause of who writes, unless that is what changes it. */
  const mayWait = ({ browsers }: AppState, filter: string) =>
    typing !== undefined && filter === drawnFilter && browsers.reduce((sum, { count: tabs }) => sum + tabs, 0) > LONG;

  function notice(state: AppState): void {
    const same = state.browsers === noticed?.browsers && state.rooms === noticed.rooms;
    noticed = state;
    if (same) return;
    const counts = new Map<string, number>();
    unreadGroups.clear();
    for (const { id, tabs, collapsed } of state.browsers) {
      const grown = new Set<BrowserTabRow>();
      for (const tab of tabs) {
        const key = `${id}:${tab.id}`;
        const unread = unreadOf(tab, state.rooms);
        counts.set(key, unread);
        if (unread > 0) unreadGroups.add(id);
        if (unread > (lastUnread.get(key) ?? unread)) grown.add(tab);
      }
      if (!grown.size) continue;
      if (collapsed) attentive.add(id);
      // Of tabs at one address, only one has a row.
      const row = rowsOf(id, tabs).findLast((tab) => grown.has(tab));
      clearTimeout(scroll);
      if (row) scroll = setTimeout(reveal, SCROLL, id, row.id);
    }
    lastUnread = counts;
  }

  function reveal(group: string, tab: string | number): void {
    const list = document.getElementById('rooms');
    // Two browsers may count their tabs alike.
    const row = list?.querySelector(`[data-group="${CSS.escape(group)}"] [data-tab="${CSS.escape(String(tab))}"]`);
    if (pressed || !list || !row) return;
    const [box, place] = [list.getBoundingClientRect(), row.getBoundingClientRect()];
    if (place.top < box.top || place.bottom > box.bottom) row.scrollIntoView({ block: 'center' });
  }

  function header(group: ListedGroup, ids: readonly string[], open: boolean): TemplateResult {
    const name = tAny(group.name);
    const place = ids.indexOf(group.id);
    const order = (next: readonly string[]) => void ask('browser-view', { order: next });
    const fold = () => {
      const byItself = attentive.delete(group.id);
      void ask('browser-view', { id: group.id, collapsed: byItself || !group.collapsed });
      redraw();
    };
    const start = (event: DragEvent) => {
      dragged = group.id;
      if (!event.dataTransfer) return;
      event.dataTransfer.setData('text/plain', group.id);
      event.dataTransfer.effectAllowed = 'move';
    };
    const end = () => {
      dragged = '';
      pressed = false;
      redraw();
    };
    const move = (by: -1 | 1, sign: string, title: string, label: string) =>
      html`<button type="button" class="btn icon small" title=${title} aria-label=${label}
        ?disabled=${place + by < 0 || place + by >= ids.length} @click=${() => order(moved(ids, group.id, by))}>${icon(sign)}</button>`;
    return html`<header>
      <button type="button" class="fold" aria-expanded=${open} title=${t('Nur die Ansicht ein- oder ausklappen')} @click=${fold}>
        ${icon(open ? 'open' : 'shut', 's')}${name}<span>${count(group.count)}</span>
      </button>
      <span class="on-hover">
        <button type="button" class="btn icon small" draggable="true" tabindex="-1" title=${t('Gruppe ziehen')}
          aria-label=${t('{name} verschieben', { name })} @dragstart=${start} @dragend=${end}>${icon('grip')}</button>
        ${move(-1, 'up', t('Nach oben'), t('{name} nach oben verschieben', { name }))}
        ${move(1, 'down', t('Nach unten'), t('{name} nach unten verschieben', { name }))}
      </span>
    </header>`;
  }

  function section(group: ListedGroup, ids: readonly string[], rows: Rows): TemplateResult {
    const open = !group.collapsed || attentive.has(group.id);
    const over = (event: DragEvent) => dragged && event.preventDefault();
    const drop = (event: DragEvent) => {
      event.preventDefault();
      if (dragged && dragged !== group.id) {
        void ask('browser-view', { order: moved(ids, dragged, { before: group.id }) });
      }
    };
    const entries = group.tabs.length
      ? repeat(
          group.tabs,
          ({ id }) => id,
          (tab) => guard(needs(group, tab, rows), () => tabRow(group, tab, rows)),
        )
      : group.favourites.map((favourite) => favouriteRow(favourite, rows));
    const nothing = group.id !== FAVOURITES && group.tabs.length === 0;
    return html`<section class="group ${unreadGroups.has(group.id) ? 'new' : ''}" data-group=${group.id} @dragover=${over} @drop=${drop}>
      ${header(group, ids, open)}
      ${open ? html`<ul>${nothing ? html`<li class="none">${t('Keine öffentlichen Web-Tabs.')}</li>` : entries}</ul>` : ''}
    </section>`;
  }

  return {
    draw(state, filter) {
      notice(state);
      const press = () => {
        pressed = true;
      };
      const list = () => {
        drawnFilter = filter;
        const all = listedGroups(state);
        // Also of those that the filter hides: an order names every group.
        const ids = all.map(({ id }) => id);
        const groups = filtered(all, filter.trim().toLowerCase());
        // The favourites always have their group, even while there are none.
        if (!groups.some(({ id, favourites }) => id !== FAVOURITES || favourites.length)) {
          return html`<p class="none">${filter ? t('Kein Tab gefunden.') : t('Verbinde deinen Browser, um loszulegen.')}</p>`;
        }
        const rows: Rows = { state, stats, panes, shown: panes.shown(), chosen };
        return repeat(
          groups,
          ({ id }) => id,
          (group) => section(group, ids, rows),
        );
      };
      const { browsers, browserView, workspaceFavorites, rooms, connected, paused, selectedPage } = state;
      const needed = [browsers, browserView, workspaceFavorites, rooms, connected, paused, selectedPage];
      const drawn = guard([...needed, filter, stats, panes.signature(), [...attentive].join('\n')], list);
      // Under a pressed pointer nothing moves.
      return html`<div id="rooms" class="rooms" data-stop="list" @pointerdown=${press} @click=${rowButtons}>${pressed || dragged || mayWait(state, filter) ? noChange : drawn}</div>`;
    },
    setStats(next) {
      stats = next ?? {};
      redraw();
    },
  };
}
