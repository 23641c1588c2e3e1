// The board of a Second Layer: its parts side by side, as the reader arranged them.
import { html, nothing, type TemplateResult } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { count, counted } from '../../../page/kit/count.ts';
import { icon } from '../../../page/kit/icon.ts';
import { keepScroll } from '../../../page/kit/keep-scroll.ts';
import { t, tAny } from '../../../page/texts.ts';
import { hiding, moved, resized, shownIn } from '../../../shared/layers/board-layouts.ts';
import type { LayerLayout, LayerModule } from '../../../shared/layers/layer-contents.ts';
import { sayWhy } from '../writing/bookmarks.ts';
import { type Change, pressed } from './arrangement.ts';
import { createArrival } from './arrival.ts';
import { createChatModule } from './chat-module.ts';
import { type Contents, createContents } from './contents.ts';
import { MODULE_NAMES } from './modules.ts';
import { createPresenceModule } from './presence-module.ts';
import { createReadingPlace } from './reading-place.ts';
import { fitTiles, tile } from './tile.ts';
import type { View, ViewContext } from './views.ts';

/** How many pixels a list's first line may have scrolled past the edge and still count as seen. */
const AT_TOP = 40;

export function openBoard(context: ViewContext): View {
  const { arrangement, signal } = context;
  const lists = new Map<LayerModule, Contents>();
  const arrange = (to: Change) => arrangement.change(to).catch((error) => sayWhy(context, error));
  let dragged: LayerModule | undefined;
  let board: HTMLElement | undefined;
  let fitted = '';
  /** The board's parts come into sight together: one after another, they would make it jump each time. */
  const arrival = createArrival(() => shownModules().map(listOf), context.redraw, signal);
  /** Whether all parts have come. Until then a reader at the board's top stays at its top, whatever comes in. */
  let complete = false;
  /** Parts that don't show the layer's last change yet, say because another one stood alone when it came. */
  const behind = new Set<LayerModule>();

  const layout = () => arrangement.layout;
  const shownModules = () => shownIn(layout());

  function redraw(): void {
    // First what scrolls inside, then the board itself.
    if (board && (complete || board.scrollTop > 0))
      keepScroll([...board.querySelectorAll('.inside'), board], context.redraw);
    else context.redraw();
  }
  function openPart(module: LayerModule, changed: () => void): Contents {
    if (module === 'chat') return createChatModule(context, changed);
    return module === 'presence' ? createPresenceModule(context, changed) : createContents(module, context, changed);
  }
  const listOf = (module: LayerModule): Contents => {
    const list = lists.get(module) ?? openPart(module, () => signal.aborted || redraw());
    lists.set(module, list);
    return list;
  };

  const place = createReadingPlace({ slim: 640, rows: '.paged li', signal, resized: context.redraw });

  function toNews(module: LayerModule): void {
    listOf(module).seen();
    board?.querySelector(`[data-module="${module}"] li`)?.scrollIntoView({ block: 'center' });
    context.redraw();
  }
  function noticeSeen(): void {
    let changed = false;
    for (const module of shownModules()) {
      const first = listOf(module).news ? board?.querySelector(`[data-module="${module}"] li`) : undefined;
      const scroller = first?.closest<HTMLElement>('.inside');
      if (!first || !scroller || !board) continue;
      const edge = Math.max(scroller.getBoundingClientRect().top, board.getBoundingClientRect().top);
      if (first.getBoundingClientRect().top < edge - AT_TOP) continue;
      listOf(module).seen();
      changed = true;
    }
    if (changed) context.redraw();
  }

  // Tiles are measured only when one of these changes: what comes later scrolls inside its tile, and moves no other.
  function fit(): void {
    if (!board) return;
    const { clientWidth, clientHeight } = board;
    const filled = shownModules().map((module) => {
      const { filled, grown, failed } = listOf(module);
      return [module, filled, grown, failed].join(' ');
    });
    const next = [clientWidth, clientHeight, JSON.stringify(layout()), ...filled].join();
    if (next === fitted) return;
    fitted = next;
    fitTiles(board);
  }

  function ways(module: LayerModule, name: string): TemplateResult {
    const { focus } = layout();
    const button = (sign: string, label: string, to: Change) => {
      const press = (event: Event) => void pressed(event, arrange(to));
      return html`<button type="button" class="btn icon small" title=${label} aria-label=${label}
        data-on=${sign === 'full' ? focus === module : nothing} @click=${press}>${icon(sign)}</button>`;
    };
    /** Moves the part past the next one that is shown: a step past a hidden one would look like nothing. */
    const by = (steps: number) => (now: LayerLayout) => {
      const all = shownIn(now);
      return moved(now, module, all[all.indexOf(module) + steps]);
    };
    return html`<span class="ways" data-stop="row" role="toolbar" aria-label=${name}>
      ${button(
        'full',
        focus === module ? t('Zurück zu meiner Ansicht') : t('Nur {module} anzeigen', { module: name }),
        (now) => ({ ...now, focus: focus === module ? '' : module }),
      )}
      ${button('up', t('{module} nach oben', { module: name }), by(-1))}
      ${button('down', t('{module} nach unten', { module: name }), by(1))}
      ${button('minus', t('{module} ausblenden', { module: name }), (now) => hiding(now, module))}
    </span>`;
  }

  function head(module: LayerModule): TemplateResult {
    const name = tAny(MODULE_NAMES[module]);
    const { news } = listOf(module);
    const start = ({ dataTransfer }: DragEvent) => {
      dragged = module;
      dataTransfer?.setData('text/plain', module);
      if (dataTransfer) dataTransfer.effectAllowed = 'move';
    };
    return html`<header>
      <button type="button" class="grab" draggable="true" tabindex="-1" aria-label=${t('{module} verschieben', { module: name })}
        title=${t('Modul ziehen; alternativ Pfeiltasten-Schaltflächen verwenden')}
        @dragstart=${start} @dragend=${() => (dragged = undefined)}>${icon('grip', 's')}</button>
      <h2>${name}</h2>
      ${news ? html`<button type="button" class="fresh" @click=${() => toNews(module)}>${icon('up', 'xs')}${t('{count} neu', { count: count(news) })}</button>` : nothing}
      ${ways(module, name)}
    </header>`;
  }

  function drawn(module: LayerModule): TemplateResult {
    const list = listOf(module);
    const over = (event: DragEvent) => dragged && event.preventDefault();
    const drop = (event: DragEvent) => {
      if (!dragged) return;
      const mover = dragged;
      event.preventDefault();
      dragged = undefined;
      void arrange((now) => moved(now, mover, module));
    };
    return html`<section class="module ${list.filled === false ? 'bare' : ''}" data-module=${module} aria-label=${tAny(MODULE_NAMES[module])} ${ref(list.takesFiles)}
      ${tile(layout().sizes?.[module], (size) => arrangement.change((now) => resized(now, module, size)))}
      @dragover=${over} @drop=${drop}><div class="inside">${head(module)}<div class="holds">${list.draw()}</div></div></section>`;
  }

  return {
    draw() {
      const { hidden, focus } = layout();
      const away = hidden.length;
      const manage =
        away && !focus
          ? html`<p class="away"><button type="button" class="btn small quiet" @click=${() => context.navigate('settings')}>${counted(
              away,
              '1 ausgeblendetes Modul verwalten',
              '{count} ausgeblendete Module verwalten',
            )}</button></p>`
          : nothing;
      return html`<div class="board tiles ${focus ? 'focused' : ''} ${arrival.isOver() ? '' : 'coming'}" role="group" aria-label=${t('Übersicht')}
        @scroll=${{ handleEvent: noticeSeen, capture: true, passive: true }}
        @scrollend=${place.note}
        >${repeat(shownModules(), (module) => module, drawn)}${manage}</div>`;
    },
    settle() {
      board = document.querySelector<HTMLElement>('.board') ?? undefined;
      place.follow(board);
      for (const module of shownModules()) listOf(module).settle?.();
      if (!board) return;
      complete ||= shownModules().every((module) => listOf(module).filled !== undefined);
      fit();
      // Until the parts are in sight, nothing in them can take the focus.
      if (!arrival.isOver()) return;
      const back = context.boardScroll.item && board.querySelector(`[data-share-id="${context.boardScroll.item}"]`);
      if (!back) return;
      context.boardScroll.item = undefined;
      back.scrollIntoView({ block: 'center' });
      if (document.hasFocus())
        back.querySelector<HTMLElement>('h3 button, .first button')?.focus({ preventScroll: true });
    },
    get lacks() {
      return shownModules().some((module) => behind.has(module));
    },
    async refresh() {
      let all = true;
      for (const module of lists.keys()) behind.add(module);
      for (const module of shownModules()) {
        if (signal.aborted) return false;
        if (await listOf(module).refresh()) behind.delete(module);
        else all = false;
      }
      noticeSeen();
      return all;
    },
  };
}
