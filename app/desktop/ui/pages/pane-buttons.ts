// Two buttons in each row: they show or hide the page's Second Layer and its chat in the dock.
import { html, type TemplateResult } from 'lit-html';
import { icon } from '../../../page/kit/icon.ts';
import { t } from '../../../page/texts.ts';
import { dropTraces } from '../../../shared/addresses/address-text.ts';
import { withoutWww } from '../../../shared/addresses/hosts.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { MAKER_HOST, MAKER_PLATFORM_HOST } from '../../../shared/build-settings.ts';
import { remember } from '../../../shared/remember.ts';
import { addressOf } from '../../../shared/workspace/layer-tabs.ts';
import type { PaneKind } from '../../../shared/workspace/workspace.ts';
import type { Dock } from '../dock/dock.ts';
import { ownerOf } from '../ground/state.ts';
import { displayOf, roomOf } from './list-model.ts';
import { ask } from './list-request.ts';

type Mode = 'layer' | 'chat';
const MODES = { layer: { kind: 'layer', sign: 'layer' }, chat: { kind: 'websites', sign: 'chat' } } as const;

/** Whole sentences: most languages bend the name, or give it an article. */
const WORDS = {
  layer: (name: string) => ({
    show: t('Second Layer einblenden: {name}', { name }),
    hide: t('Second Layer ausblenden: {name}', { name }),
    label: t('Second Layer für {name}', { name }),
  }),
  chat: (name: string) => ({
    show: t('Webseiten-Chat einblenden: {name}', { name }),
    hide: t('Webseiten-Chat ausblenden: {name}', { name }),
    label: t('Webseiten-Chat für {name}', { name }),
  }),
} as const;

export interface PaneSource {
  readonly url: string;
  readonly title: string;
  readonly name: string;
  readonly disabled: boolean;
  readonly browserId?: string;
  readonly tabId?: string | number;
}

function addressIn(mode: Mode, url: string): string {
  const { fullAddress, restricted } = displayOf({ url });
  if (!fullAddress || restricted) return '';
  const address = new URL(fullAddress);
  dropTraces(address);
  if (mode === 'layer' || !address.port) {
    address.protocol = 'https:';
    address.hostname = withoutWww(address.hostname);
  }
  if (mode === 'chat') {
    const own = [MAKER_HOST, MAKER_PLATFORM_HOST].some((host) => withoutWww(host) === address.hostname);
    if (own && address.pathname === '/index.html') address.pathname = '/';
    address.search = '';
    address.hash = '';
  }
  return address.href;
}

const addresses = {
  layer: remember((url) => addressIn('layer', String(url))),
  chat: remember((url) => addressIn('chat', String(url))),
};

/** One page has many addresses: this is the one that names it in a pane. */
export const paneAddress = (url: string | undefined, mode: Mode): string => addresses[mode](url ?? '');

export interface PaneButtons {
  draw(source: PaneSource): TemplateResult;
  /** For a whole drawing of the list: whether a pane shows this page at the moment. */
  shown(): (mode: Mode, url: string) => boolean;
  /** Changes with what the panes show, and with what is being opened in them. */
  signature(): string;
  /** Names the panes in which a page is being opened. */
  busy(): string;
}

export function createPaneButtons(dock: Dock, getState: () => AppState | undefined, redraw: () => void): PaneButtons {
  /** What shows the pages that are being opened: the last press counts. */
  const pending = new Map<Mode, () => void>();
  /** Opening an address may lead to another: the row still owns the pane. */
  const redirects = new Map<Mode, { readonly owner: string; readonly from: string; readonly to: string }>();
  const ownerNow = () => {
    const state = getState();
    return state ? ownerOf(state) : '';
  };

  function pane(mode: Mode): { readonly address: string; readonly docked: boolean; readonly visible: boolean } {
    const state = getState();
    if (!state) return { address: '', docked: false, visible: false };
    const { workspace, rooms, selectedPage } = state;
    const kind: PaneKind = MODES[mode].kind;
    const url = mode === 'layer' ? addressOf(workspace.layerTarget) : roomOf(rooms, selectedPage)?.url;
    const address = paneAddress(url, mode);
    const docked = address !== '' && dock.panes.view(state).slots.includes(kind);
    return { address, docked, visible: docked && !dock.panes.isMinimized(kind) };
  }

  const matches = (mode: Mode, source: string, address: string) => {
    const redirect = redirects.get(mode);
    if (source === '') return false;
    const led = redirect?.from === source && redirect.to === address && redirect.owner === ownerNow();
    return source === address || led;
  };

  async function press(mode: Mode, source: PaneSource): Promise<void> {
    const from = paneAddress(source.url, mode);
    const { kind } = MODES[mode];
    const shown = pane(mode);
    if (!from) return;
    if (shown.docked && matches(mode, from, shown.address)) {
      if (shown.visible) return dock.minimize(kind);
      pending.delete(mode);
      return dock.bringBack(kind);
    }
    const owner = ownerNow();
    const { url, title, browserId, tabId } = source;
    const row = browserId === undefined ? {} : { browserId, tabId };
    const show = dock.wanted(kind, url);
    pending.set(mode, show);
    redraw();
    const reply = await ask('open-page', { url, title, ...row, mode, preservePanes: true, fromSidebar: true });
    if (pending.get(mode) !== show) return;
    pending.delete(mode);
    if (reply && owner === ownerNow()) {
      const to = paneAddress(reply.url ?? url, mode);
      if (to === from) redirects.delete(mode);
      else redirects.set(mode, { owner, from, to });
      show();
    }
    redraw();
  }

  const busy = () => [...pending.keys()].join();
  return {
    busy,
    signature: () => JSON.stringify([pane('layer'), pane('chat'), busy(), [...redirects], ownerNow()]),
    shown() {
      const seen = { layer: pane('layer'), chat: pane('chat') };
      return (mode, url) => seen[mode].visible && matches(mode, paneAddress(url, mode), seen[mode].address);
    },
    draw(source) {
      const { name, disabled } = source;
      return html`${(['layer', 'chat'] as const).map((mode) => {
        const { address, visible } = pane(mode);
        const pressed = !disabled && visible && matches(mode, paneAddress(source.url, mode), address);
        const words = WORDS[mode](name);
        const title = pressed ? words.hide : words.show;
        return html`<button type="button" class="btn icon small" title=${title} aria-pressed=${pressed}
          aria-label=${words.label} aria-busy=${pending.has(mode)}
          ?disabled=${disabled} @click=${() => press(mode, source)}>${icon(MODES[mode].sign)}</button>`;
      })}`;
    },
  };
}
