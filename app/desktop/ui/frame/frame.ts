// The window's outer panes on the page: their handles, their hide buttons, and the drawers of a narrow window.
import { html, type TemplateResult } from 'lit-html';
import { icon } from '../../../page/kit/icon.ts';
import { pointerAt, windowSize } from '../../../page/kit/lengths.ts';
import { t } from '../../../page/texts.ts';
import {
  createFrameLayout,
  type FrameLayout,
  isSide,
  PANES,
  type Pane,
} from '../../../shared/workspace/frame-layout.ts';
import type { Preferences } from '../ground/preferences.ts';
import { appState } from '../ground/state.ts';
import { paneName } from './frame-names.ts';

const KEY_STEP = 12;
const DRAWERS = '.sidebar, .personal';
/** The buttons that open the side panes in a narrow window. */
export const DRAWER_BUTTONS = { left: 'open-pages', right: 'open-talks' } as const;

export interface Frame {
  readonly layout: FrameLayout;
  /** Brings the layout onto the page. */
  apply(): void;
  show(pane: Pane, shown: boolean): void;
  /** The focus goes into an open drawer: everything else lies behind it. */
  enterDrawer(): void;
  /** To be called when something was chosen in the drawer: it lies behind it. */
  closeDrawer(): void;
  handles(): TemplateResult[];
  hideButton(pane: Pane): TemplateResult | undefined;
  /** `TivoraFrame`. */
  readonly published: {
    mountLauncher(host: Element | null | undefined): void;
    show(pane: Pane): void;
    preview(pane: string): () => void;
  };
}

/** Without a view menu nothing may be hidden: it could never be brought back. */
export function createFrame(preferences: Preferences, hasMenu: boolean): Frame {
  const stored = (key: string) => appState()?.rendererPrefs[key] ?? preferences.getItem(key);
  const layout = createFrameLayout({ getItem: stored, setItem: preferences.setItem }, windowSize);

  function apply(): void {
    const { style } = document.documentElement;
    const { classList, dataset } = document.body;
    for (const pane of PANES) {
      style.setProperty(`--frame-${pane}`, `${layout.size(pane)}px`);
      classList.toggle(`hide-${pane}`, hasMenu && layout.isHidden(pane));
      document.querySelector(`.frame-resizer-${pane}`)?.setAttribute('aria-valuenow', String(layout.size(pane)));
    }
    classList.toggle('compact-frame', layout.compact);
    if (layout.drawer) dataset.drawer = layout.drawer;
    else delete dataset.drawer;
  }

  function show(pane: Pane, shown: boolean): void {
    layout.setShown(pane, shown);
    apply();
  }

  /** Anyone who was in the pane goes on where it can be brought back. */
  const leave = (pane?: Pane) => {
    const drawerButton = pane === 'left' || pane === 'right' ? document.getElementById(DRAWER_BUTTONS[pane]) : null;
    (drawerButton?.checkVisibility() ? drawerButton : document.getElementById('workspace-view'))?.focus();
  };
  const closeDrawer = () => {
    const within = document.activeElement?.closest(DRAWERS);
    const { drawer } = layout;
    if (!drawer) return;
    layout.closeDrawer();
    apply();
    if (within) leave(drawer);
  };
  window.addEventListener('resize', apply);
  // The veil around an open drawer belongs to the page itself.
  document.addEventListener('click', ({ target }) => target === document.body && layout.drawer && closeDrawer());
  document.addEventListener('keydown', ({ key, target }) => {
    if (key !== 'Escape' || !layout.drawer) return;
    // Escape first closes what is open above the drawer, or empties the search.
    const searching = target instanceof HTMLInputElement && target.type === 'search' && target.value !== '';
    if (!searching && !document.querySelector('dialog:modal, [popover=auto]:popover-open')) closeDrawer();
  });

  // When the focus leaves the drawer it closes, because what has the focus now would lie behind it.
  document.addEventListener('focusin', ({ target, relatedTarget }) => {
    if (!layout.drawer || !(relatedTarget as Element | null)?.closest(DRAWERS)) return;
    if (!(target as Element).closest(`${DRAWERS}, dialog, [popover]`)) closeDrawer();
  });

  function handle(pane: Pane): TemplateResult {
    const name = t('{pane} vergrößern oder verkleinern', { pane: paneName(pane) });
    /** A handle that is pulled towards the middle always makes its pane larger. */
    const sign = pane === 'left' || pane === 'top' ? 1 : -1;
    const position = (event: PointerEvent) => pointerAt(event)[isSide(pane) ? 'x' : 'y'];
    let drag: { readonly start: number; readonly size: number } | undefined;

    const change = (size: number | 'default') => {
      layout.resize(pane, size);
      apply();
    };
    const press = (event: PointerEvent) => {
      if (event.button !== 0) return;
      event.preventDefault();
      const element = event.currentTarget as HTMLElement;
      element.focus();
      element.setPointerCapture(event.pointerId);
      element.classList.add('dragging');
      drag = { start: position(event), size: layout.size(pane) };
    };
    const move = (event: PointerEvent) => drag && change(drag.size + (position(event) - drag.start) * sign);
    const end = (event: PointerEvent) => {
      if (!drag) return;
      drag = undefined;
      (event.currentTarget as HTMLElement).classList.remove('dragging');
      layout.store();
    };
    const key = (event: KeyboardEvent) => {
      const steps: Record<string, number> = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 };
      const step = steps[event.key];
      if (step === undefined && event.key !== 'Enter') return;
      event.preventDefault();
      change(step === undefined ? 'default' : layout.size(pane) + step * KEY_STEP * sign);
      layout.store();
    };
    const reset = () => {
      change('default');
      layout.store();
    };
    return html`<div class="frame-resizer frame-resizer-${pane}" tabindex="0" role="separator"
      aria-orientation=${isSide(pane) ? 'vertical' : 'horizontal'} aria-label=${name}
      aria-valuenow=${layout.size(pane)} aria-valuemin="0" aria-valuemax="460"
      @pointerdown=${press} @pointermove=${move} @pointerup=${end} @lostpointercapture=${end}
      @dblclick=${reset} @keydown=${key}></div>`;
  }
  const handles = PANES.map(handle);

  return {
    layout,
    apply,
    show,
    enterDrawer() {
      if (!layout.drawer) return;
      const drawer = [...document.querySelectorAll(DRAWERS)].find((side) => side.checkVisibility());
      drawer?.querySelector('button')?.focus();
    },
    closeDrawer,
    handles: () => handles,
    hideButton(pane) {
      if (!hasMenu) return undefined;
      const name = t('{pane} ausblenden', { pane: paneName(pane) });
      const hide = () => {
        // An open drawer only closes: in a wide window its pane stands where it was.
        if (layout.drawer === pane) return closeDrawer();
        show(pane, false);
        leave();
      };
      return html`<button type="button" class="btn icon small frame-close on-hover" title=${name} aria-label=${name}
        @click=${hide}>${icon('minus')}</button>`;
    },
    published: {
      mountLauncher(host) {
        const launcher = document.getElementById('workspace-view');
        if (host && launcher) host.append(launcher);
      },
      show: (pane) => show(pane, true),
      preview(pane) {
        const undo = layout.preview(pane);
        const { classList } = document.body;
        // A low window shows the community's numbers only when somebody asks for them.
        const unfolds = pane === 'bottom' && !classList.contains('with-numbers');
        classList.toggle('with-numbers', unfolds || classList.contains('with-numbers'));
        apply();
        return () => {
          undo();
          if (unfolds) classList.remove('with-numbers');
          apply();
        };
      },
    },
  };
}
