// The three rows of open things at the top: Second Layers, website chats, conversations.
import { html, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { icon } from '../../../page/kit/icon.ts';
import { boxOf } from '../../../page/kit/lengths.ts';
import { mark, placed } from '../../../page/kit/place.ts';
import { toast } from '../../../page/kit/toast.ts';
import { t } from '../../../page/texts.ts';
import { format } from '../../../shared/addresses/site-presentation.ts';
import type { AppState, OpenLayer } from '../../../shared/app-state.ts';
import type { PaneKind } from '../../../shared/workspace/workspace.ts';
import { chatTabs } from '../chat/chat-tabs.ts';
import type { ConversationTabs } from '../chat/conversation-tabs.ts';
import type { Dock } from '../dock/dock.ts';
import { workspaceCall } from '../dock/workspace-call.ts';
import { leaveEditor } from '../ground/around-frame.ts';
import { request } from '../ground/bridge.ts';
import { drafts } from '../ground/drafts.ts';
import { tellTurned } from '../ground/tell-writing.ts';
import { latestNews } from '../layers/latest-news.ts';
import { tabNames } from '../pages/list-model.ts';

function layerTab({ key, title, url, active }: OpenLayer, name = ''): TemplateResult {
  const { fullAddress, restricted } = format(url, title);
  const host = URL.parse(url)?.hostname ?? '';
  const inWindow = !key.startsWith('embedded:');
  const ask = (close: boolean) => async () => {
    // A click on the open tab loads again what could not be loaded.
    if (active && !close) window.dispatchEvent(new Event('tivora-layer-tab'));
    const reply = await request('layer-tab', { key, close }).catch(() => undefined);
    if (reply?.ok && !inWindow && !active && !close) leaveEditor();
  };
  return html`<div class="layer-tab placed ${active ? 'active' : ''}" ${placed(host)}>
    <button type="button" aria-pressed=${active} title=${fullAddress} ?disabled=${restricted} @click=${ask(false)}>
      ${mark(host, `s ${active ? 'here' : ''}`)}<span class="cut">${name}</span>${inWindow ? icon('ext', 's') : ''}
    </button>
    <button type="button" class="btn icon small" title=${t('Second Layer schließen')}
      aria-label=${t('{site} schließen', { site: name })} @click=${ask(true)}>${icon('close')}</button>
  </div>`;
}

/** For the mouse: arrows that show only while the row goes on that way. The keyboard has its own. */
function turnPages(row: string): TemplateResult {
  const turn = (way: -1 | 1) => () => {
    const tabs = document.getElementById(row);
    const reducedMotion = matchMedia('(prefers-reduced-motion: reduce)').matches;
    tabs?.scrollBy({ left: way * tabs.clientWidth * 0.7, behavior: reducedMotion ? 'instant' : 'smooth' });
  };
  return html`<span class="turn" aria-hidden="true">
    <button type="button" class="btn icon small" tabindex="-1" @click=${turn(-1)}>${icon('back')}</button>
    <button type="button" class="btn icon small" tabindex="-1" @click=${turn(1)}>${icon('forward')}</button>
  </span>`;
}

/** Room to see that the row goes on. */
const EDGE = 32;
const opened = new WeakMap<Element, Element>();

/** To be called after drawing: scrolls to a tab that was just opened. Later, the row is the user's to scroll. */
export function showOpenTabs(): void {
  // By their ids: looking through the whole window takes its time with thousands of rows in the sidebar.
  for (const id of ['layer-tabs', 'website-chat-tabs', 'conversation-tabs']) {
    const row = document.getElementById(id);
    const tab = row?.querySelector<HTMLElement>(':scope > .active');
    if (!row || !tab || opened.get(row) === tab) continue;
    opened.set(row, tab);
    // The open tab sticks to the edges: only its neighbour tells where its place is.
    const before = tab.previousElementSibling as HTMLElement | null;
    const first = row.firstElementChild as HTMLElement;
    const left = before ? before.offsetLeft + before.offsetWidth - first.offsetLeft : 0;
    const least = left + tab.offsetWidth + EDGE - row.clientWidth;
    row.scrollLeft = Math.min(Math.max(row.scrollLeft, least), Math.max(0, left - EDGE));
  }
}

/** Lets a plain wheel, which only turns up and down, scroll a row sideways. */
function roll({ currentTarget, deltaX, deltaY }: WheelEvent): void {
  if (!deltaX) (currentTarget as Element).scrollLeft += deltaY;
}

/** Restarts a row's faded edges when its tabs fit again: they follow the scrolling, and would stay for ever. */
function settle({ currentTarget }: Event): void {
  const row = currentTarget as HTMLElement;
  if (row.scrollWidth > row.clientWidth) return;
  for (const animation of row.parentElement?.getAnimations({ subtree: true }) ?? []) {
    if (animation.playState !== 'finished') continue;
    animation.cancel();
    animation.play();
  }
}

/** While the pointer is there, nothing that comes or grows moves another tab under it. */
function holdPlaces({ currentTarget, type }: Event): void {
  const all = [...(currentTarget as HTMLElement).querySelectorAll<HTMLElement>('section, .layer-tab')];
  const widths = all.map((each) => (type === 'mouseenter' ? `${boxOf(each).width}px` : ''));
  for (const [at, { style }] of all.entries()) {
    style.width = style.minWidth = widths[at] ?? '';
    style.flex = style.width && 'none';
  }
}

export function tabRows(state: AppState, dock: Dock, conversations: ConversationTabs): TemplateResult {
  /**
   * A click on a tab brings its minimised pane back. The open tab's own action isn't needed then,
   * unless another pane has taken the place meanwhile.
   */
  const restore = (kind: PaneKind) => ({
    capture: true,
    handleEvent(event: MouseEvent) {
      const tab = (event.target as Element).closest('.layer-tab');
      if (!tab?.firstElementChild?.contains(event.target as Element)) return;
      if (!dock.restore(kind)) return;
      const docked = dock.panes.view(state).slots.includes(kind);
      if (!docked || !tab.classList.contains('active')) return;
      event.stopPropagation();
      tellTurned();
      if (kind === 'websites') dock.reader.asked('chat');
    },
  });

  const closeAll = (run: () => Promise<unknown>) => async (event: Event) => {
    const button = event.currentTarget as HTMLButtonElement;
    button.disabled = true;
    try {
      window.dispatchEvent(new Event('tivora-save-drafts'));
      await drafts.flush();
      await run();
    } catch {
      toast(t('Die Reiter konnten nicht vollständig geschlossen werden. Bitte erneut versuchen.'), { tone: 'bad' });
    }
    button.disabled = false;
  };

  const row = (section: {
    readonly kind: PaneKind;
    readonly id: string;
    readonly sign: string;
    readonly heading: string;
    readonly label: string;
    readonly closeAll: string;
    readonly news?: unknown;
    readonly tabs: unknown;
    close(): Promise<unknown>;
  }) => {
    const name = section.closeAll;
    return html`<section data-row=${section.kind} data-stop="row">
      <h2 aria-label=${section.heading} title=${section.heading}>${icon(section.sign, 'xs')}<span class="t">${section.heading}</span>${section.news ?? ''}<button
        type="button" class="btn icon small on-hover category-close-all"
        title=${name} aria-label=${name} @click=${closeAll(section.close)}>${icon('close')}</button>${turnPages(section.id)}</h2>
      <div id=${section.id} class="tabrow" role="group" aria-label=${section.label} @click=${restore(section.kind)} @wheel=${roll} @scroll=${settle}
        data-pane-minimized=${dock.panes.isMinimized(section.kind)}>${section.tabs}</div>
    </section>`;
  };

  const { layerWindows } = state;
  const layerNames = tabNames(layerWindows.map(({ url, title }) => format(url, title)));
  return html`<nav id="app-chat-nav" class="tab-rows" aria-label=${t('Drei Bereiche')}
    @mouseenter=${holdPlaces} @mouseleave=${holdPlaces}>
    ${row({
      kind: 'layer',
      id: 'layer-tabs',
      sign: 'layer',
      heading: t('Second Layer'),
      label: t('Geöffnete Second Layer'),
      closeAll: t('Alle Second Layer schließen'),
      news: latestNews(state),
      tabs: repeat(
        layerWindows,
        ({ key }) => key,
        (layer, place) => layerTab(layer, layerNames[place]),
      ),
      async close() {
        for (const { key } of layerWindows) await request('layer-tab', { key, close: true });
      },
    })}
    ${row({
      kind: 'websites',
      id: 'website-chat-tabs',
      sign: 'chat',
      heading: t('Webseiten-Chats'),
      label: t('Geöffnete Webseiten-Chats'),
      closeAll: t('Alle Webseiten-Chats schließen'),
      tabs: chatTabs(state, (wish) => dock.reader.asked('chat', wish)),
      close: () => workspaceCall({ close: 'websites' }),
    })}
    ${row({
      kind: 'inbox',
      id: 'conversation-tabs',
      sign: 'group',
      heading: t('Persönlich & Gruppen'),
      label: t('Persönliche Chats, Gruppen und Alle Chats'),
      closeAll: t('Alle persönlichen und Gruppen-Chats schließen'),
      tabs: conversations.draw(),
      close: conversations.closeAll,
    })}
  </nav>`;
}
