// The small tool bar of a pane: its grip, its sides, a window of its own, and the way out.
import { html, type TemplateResult } from 'lit-html';
import { icon } from '../../../page/kit/icon.ts';
import { t } from '../../../page/texts.ts';
import type { PaneKind } from '../../../shared/workspace/workspace.ts';
import type { PaneDrag } from './pane-drag.ts';
import { closeName, kindName, minimizeName } from './pane-names.ts';
import { workspaceCall } from './workspace-call.ts';

export interface PaneActions {
  readonly drag: PaneDrag;
  place(kind: PaneKind, position: 'left' | 'right' | 'full'): void;
  minimize(kind: PaneKind): void;
  restore(kind: PaneKind): unknown;
  close(kind: PaneKind): void;
  /** In a window of its own a pane can't be pulled or minimised. */
  readonly detached: boolean;
}

/** The second click of a double click would mean what has taken the pane's place, such as the next Second Layer. */
const button = (sign: string, name: string, run: () => void) =>
  html`<button type="button" class="btn icon" title=${name} aria-label=${name}
    @click=${({ detail }: MouseEvent) => detail < 2 && run()}>${icon(sign)}</button>`;

/** `behind` is the pane that there is no room for beside this one. */
export function paneBar(kind: PaneKind, behind: PaneKind | undefined, actions: PaneActions): TemplateResult {
  const { drag, place, detached } = actions;
  const surface = kindName(kind);
  const detach =
    kind !== 'website' &&
    !detached &&
    (() => void workspaceCall(kind === 'layer' ? { layerPlacement: 'window' } : { detach: kind, enabled: true }));
  const grip = detached
    ? html`<span class="dock-grip"><span class="cut">${surface}</span></span>`
    : html`<button type="button" class="dock-grip"
        title=${t('Ziehen: in der Mitte anordnen oder außerhalb der App als Fenster öffnen')}
        @pointerdown=${(event: PointerEvent) => drag.press(kind, event)} @pointermove=${drag.move}
        @pointerup=${drag.release} @pointercancel=${drag.cancel} @lostpointercapture=${drag.cancel}
        @keydown=${drag.key}>${icon('grip', 's')}<span class="cut">${surface}</span></button>`;
  return html`<header class="dock-toolbar" data-stop="row" data-kind=${kind}>
    ${grip}
    ${
      behind
        ? html`<button type="button" class="btn other" @click=${() => actions.restore(behind)}>${icon('swap', 's')}${kindName(behind)}</button>`
        : ''
    }
    <span class="ways">
      ${button('left', t('Links anordnen'), () => place(kind, 'left'))}
      ${button('right', t('Rechts anordnen'), () => place(kind, 'right'))}
      ${button('full', t('Ganze Mitte ausfüllen'), () => place(kind, 'full'))}
      ${detach ? button('ext', t('In einem eigenen Fenster öffnen'), detach) : ''}
    </span>
    ${detached ? '' : button('minus', minimizeName(kind), () => actions.minimize(kind))}
    ${button('close', closeName(kind), () => actions.close(kind))}
  </header>`;
}
