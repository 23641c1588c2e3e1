// What stands on which side, chosen in the tool bar.
import { html, type TemplateResult } from 'lit-html';
import { icon } from '../../../page/kit/icon.ts';
import { openSelect } from '../../../page/kit/open-select.ts';
import { t } from '../../../page/texts.ts';
import { canonicalize } from '../../../shared/addresses/urls.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { addressOf } from '../../../shared/workspace/layer-tabs.ts';
import type { PaneKind } from '../../../shared/workspace/workspace.ts';
import { showBoard } from '../ground/around-frame.ts';
import { addressBar } from '../ground/current-bar.ts';
import { requestOrTell } from '../ground/request-or-tell.ts';
import type { Dock } from './dock.ts';
import { kindName, OFFERED } from './pane-names.ts';
import { workspaceCall } from './workspace-call.ts';

type Side = 'left' | 'right';

export function layoutActions(state: AppState, dock: Dock): TemplateResult {
  const [left, right] = dock.panes.view(state).slots;

  const choose = (side: Side) => (event: Event) => {
    const field = event.currentTarget as HTMLSelectElement;
    const kind = field.value as PaneKind | '';
    // Until the next snapshot the field shows what still stands there.
    field.value = (side === 'left' ? left : right) ?? '';
    if (kind) dock.place(kind, side);
    else void workspaceCall({ clearSlot: side });
  };
  const choice = (side: Side, label: string, standing: PaneKind | null) =>
    html`<label class="workspace-choice"><span class="t2">${label}</span><span class="pick">
      <select aria-label=${label} @keydown=${openSelect} @change=${choose(side)} .value=${standing ?? ''}>
        <option value="" ?selected=${!standing}>${t('Freie Fläche')}</option>
        ${OFFERED.map((kind) => html`<option value=${kind} ?selected=${kind === standing}>${kindName(kind)}</option>`)}
      </select>${icon('open', 's')}</span></label>`;

  async function standard(): Promise<void> {
    dock.panes.clear();
    dock.layout();
    const { rooms, selectedPage, workspace } = state;
    const panes = [left, right, workspace.detached.websites && 'websites'];
    const board = canonicalize(addressOf(workspace.layerTarget));
    // Another page's chat may wait behind its tab while a Second Layer stands there alone: then that counts.
    const isAlone = selectedPage !== null && panes.includes('layer') && !panes.includes('websites');
    const page = isAlone
      ? (rooms.find(({ scope, url }) => scope === 'page' && url === board)?.id ?? null)
      : selectedPage;
    // While no chat is open, the standard layout is for the website that one sees.
    const url = page === null && addressBar()?.bar.current;
    const arranged = url
      ? await requestOrTell('open-page', { url })
      : await workspaceCall({ restoreDefault: true, page });
    if (!arranged) return;
    dock.split.reset();
    showBoard();
  }
  const swapName = t('Linke und rechte Ansicht tauschen');
  /** The second click of a double click would swap them back. */
  const swap = ({ detail }: MouseEvent) => detail < 2 && workspaceCall({ swap: true });
  return html`${choice('left', t('Links / Mitte'), left)}
    <button type="button" class="btn icon" title=${swapName} aria-label=${swapName} @click=${swap}>${icon('swap')}</button>
    ${choice('right', t('Rechts'), right)}
    <button type="button" id="workspace-reset" class="btn" aria-label=${t('Standard')} @click=${standard}
      title=${t('Der Second Layer der ausgewählten Webseite steht links, ihr Chat rechts. Beide Ansichten sind gleich breit. Persönliche Chats und gespeicherte Kacheln bleiben erhalten.')}>
      ${icon('reset', 's')}<span class="t">${t('Standard')}</span></button>`;
}
