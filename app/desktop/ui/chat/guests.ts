// People without a public profile: their contact card, and the ones that the user doesn't want to read.
import { html, render, type TemplateResult } from 'lit-html';
import type { AppState } from '../../../shared/app-state.ts';
import { type ChatMessage, isPeer } from '../../../shared/chat/chat-protocol.ts';
import { isRecord } from '../../../shared/is-record.ts';
import { openHoverMenu } from '../../../shared/page/kit/hover-menu.ts';
import { request } from '../bridge.ts';
import { t, tAny } from '../i18n/runtime.ts';
import { appState, onState } from '../state.ts';

const REFRESH = 7000;
const REST = 450;
const CARD = { width: 300, height: 230 };

export interface Guests {
  /** Changes whenever somebody was blocked or unblocked. */
  readonly revision: number;
  hidden(message: ChatMessage): boolean;
  name(message: ChatMessage): TemplateResult;
  block(peer: string, value: boolean): Promise<void>;
}

const peerOf = ({ guestId, accountId, sender }: ChatMessage): string =>
  guestId ?? (accountId ? `u:${accountId}` : `g:${sender}`);

const identityOf = ({ selfId, account, chatIdentity, config }: AppState) =>
  [selfId, account?.id ?? '', chatIdentity, config.serverUrl].join('|');

async function contact(value: Readonly<Record<string, unknown>>): Promise<Readonly<Record<string, unknown>>> {
  const reply = await request('guest-contact', value).catch(() => undefined);
  if (!reply?.ok) throw new Error(tAny(reply?.error || t('Kontakt momentan nicht erreichbar.')));
  return reply as unknown as Readonly<Record<string, unknown>>;
}

export function createGuests(changed: () => void): Guests {
  let blocked: ReadonlySet<string> = new Set();
  let identity = '';
  let revision = 0;
  let refreshing = false;
  /** The pointer rests on a name. A message that arrives meanwhile redraws the list, but not this. */
  let resting: ReturnType<typeof setTimeout> | undefined;
  let card: { readonly anchor: HTMLElement; readonly node: HTMLElement } | undefined;

  function take(next: ReadonlySet<string>): void {
    blocked = next;
    revision++;
    changed();
  }

  async function refresh(): Promise<void> {
    const state = appState();
    if (refreshing || !state?.connected || state.paused || state.chatDisabled || document.hidden) return;
    refreshing = true;
    const asked = revision;
    try {
      const { items } = await contact({ operation: 'blocked' });
      // Whoever was blocked meanwhile is not in this answer yet.
      if (asked !== revision) return;
      const targets = (Array.isArray(items) ? items : []).filter(isRecord).map(({ target }) => String(target));
      if (targets.length !== blocked.size || targets.some((target) => !blocked.has(target))) take(new Set(targets));
    } catch {
      // The next one tells.
    } finally {
      refreshing = false;
    }
  }

  async function block(peer: string, value: boolean): Promise<void> {
    await contact({ operation: 'block', peer, value });
    const next = new Set(blocked);
    if (value) next.add(peer);
    else next.delete(peer);
    take(next);
    window.dispatchEvent(new Event('tivora-block-changed'));
  }

  function openCard(anchor: HTMLElement, peer: string, name: string, pinned: boolean): void {
    if (!isPeer(peer) || !anchor.isConnected) return;
    if (card?.node.isConnected && card.anchor === anchor) {
      if (pinned) {
        card.node.dataset.pinned = 'true';
        card.node.focus();
      }
      return;
    }
    card?.node.remove();
    const node = document.createElement('div');
    node.className = 'contact-card menu';
    node.popover = 'auto';
    node.tabIndex = -1;
    node.role = 'dialog';
    node.ariaLabel = name;
    const list = anchor.closest<HTMLElement>('.log');
    card = { anchor, node };
    let status = t('Kontakt wird geladen …');
    let actions: readonly { readonly label: string; run(): Promise<void> }[] = [];
    let busy = false;
    const draw = () => {
      const act = async (run: () => Promise<void>) => {
        busy = true;
        draw();
        try {
          await run();
          node.hidePopover();
          // A blocked guest's name has left the page, and the focus can't go back to it.
          if (!anchor.isConnected) list?.focus();
        } catch (error) {
          status = (error as Error).message;
          busy = false;
          draw();
        }
      };
      render(
        html`<b>${name}</b><p class="note" role="status">${status}</p>
          ${actions.map(({ label, run }) => html`<button type="button" ?disabled=${busy} @click=${() => act(run)}>${label}</button>`)}`,
        node,
      );
    };
    draw();
    document.body.append(node);
    node.showPopover();
    const { left, bottom } = anchor.getBoundingClientRect();
    node.style.left = `${Math.max(8, Math.min(left, innerWidth - CARD.width))}px`;
    node.style.top = `${Math.max(8, Math.min(bottom + 6, innerHeight - CARD.height))}px`;
    openHoverMenu(anchor, node, pinned);
    if (pinned) node.focus();
    void load();

    async function load(): Promise<void> {
      if (peer === `g:${appState()?.selfId}`) {
        status = t('Dein Gastprofil');
        return draw();
      }
      try {
        const info = await contact({ operation: 'info', peer });
        const guest = peer.startsWith('g:') ? t('Gast · kein öffentliches Kontoprofil') : t('Tivora-Mitglied');
        status = info.guestState === 'inactive' && info.guestStatus ? tAny(String(info.guestStatus)) : guest;
        const label = info.blocked ? t('Blockierung aufheben') : t('Blockieren');
        const run = async () => {
          await block(peer, !info.blocked);
          void refresh();
        };
        actions = [{ label, run }];
      } catch (error) {
        status = (error as Error).message;
      }
      if (node.isConnected) draw();
    }
  }

  onState((state) => {
    const next = identityOf(state);
    if (next === identity) return;
    identity = next;
    card?.node.remove();
    take(new Set());
  });
  setInterval(() => void refresh(), REFRESH);
  window.addEventListener('focus', () => void refresh());

  return {
    get revision() {
      return revision;
    },
    hidden: (message) => blocked.has(peerOf(message)),
    block,
    name(message) {
      const { accountId, guestState, guestStatus } = message;
      const inactive = guestState === 'inactive';
      const name = inactive ? t('Inaktiver Gast') : message.name || t('Gast');
      if (accountId) return html`<b>${name}</b>`;
      const peer = peerOf(message);
      const title = inactive
        ? tAny(guestStatus ?? '') || t('Dieser Gast nimmt zurzeit nicht mehr teil. Seine Nachrichten bleiben erhalten.')
        : t('Gastprofil und Kontaktmöglichkeiten');
      const open = (pinned: boolean) => (event: Event) => {
        const anchor = event.currentTarget as HTMLElement;
        clearTimeout(resting);
        if (pinned) openCard(anchor, peer, name, true);
        else resting = setTimeout(openCard, REST, anchor, peer, name, false);
      };
      return html`<button type="button" class="who-is" title=${title} aria-haspopup="dialog" @click=${open(true)} @pointerenter=${open(false)}
        @pointerleave=${() => clearTimeout(resting)}>${name}</button>`;
    },
  };
}
