// People without a public profile: their contact card, and the ones that the user doesn't want to read.
import { html, type TemplateResult } from 'lit-html';
import type { AppState } from '../../../shared/app-state.ts';
import { type ChatMessage, isPeer } from '../../../shared/chat/chat-protocol.ts';
import { isRecord } from '../../../shared/is-record.ts';
import { openConfirm } from '../../../shared/page/kit/form.ts';
import { closeNameCard, type NameCard, nameCard } from '../../../shared/page/kit/name-card.ts';
import { type MenuEntries, type MenuEntry, menuRows } from '../../../shared/page/kit/options-menu.ts';
import { person } from '../../../shared/page/kit/person.ts';
import { toast } from '../../../shared/page/kit/toast.ts';
import { request } from '../bridge.ts';
import { t, tAny } from '../i18n/runtime.ts';
import { appState, onState } from '../state.ts';

const REFRESH = 7000;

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
    void refresh();
  }

  /** All their messages leave the page at once. */
  const askToBlock = (peer: string, name: string) =>
    openConfirm({
      heading: t('{name} blockieren?', { name }),
      text: t('Du siehst dann in keinem Chat mehr, was {name} schreibt.', { name }),
      send: t('Blockieren'),
      async submit() {
        await block(peer, true);
        const undo = () => block(peer, false).catch((error: Error) => toast(error.message, { tone: 'bad' }));
        toast(t('{name} ist blockiert.', { name }), { action: { label: t('Rückgängig'), run: undo } });
        return { ok: true };
      },
    });

  async function fill(card: NameCard, peer: string, name: string): Promise<void> {
    const draw = (status: string, entries: MenuEntries = [], busy = false) => {
      const act = async ({ run }: MenuEntry) => {
        draw(status, entries, true);
        try {
          await run();
          card.close();
        } catch (error) {
          draw((error as Error).message, entries);
        }
      };
      card.draw(html`<header>${person({ name, guest: peer }, 'l')}
          <div><b>${name}</b><small role="status">${status}</small></div></header>
        <div class="menu" ?inert=${busy}>${menuRows(entries, act)}</div>`);
    };
    if (peer === `g:${appState()?.selfId}`) return draw(t('Dein Gastprofil'));
    draw(t('Kontakt wird geladen …'));
    try {
      const info = await contact({ operation: 'info', peer });
      if (card.signal.aborted) return;
      const guest = peer.startsWith('g:') ? t('Gast · kein öffentliches Kontoprofil') : t('Tivora-Mitglied');
      const status = info.guestState === 'inactive' && info.guestStatus ? tAny(String(info.guestStatus)) : guest;
      const allow = { label: t('Blockierung aufheben'), sign: 'block', run: () => block(peer, false) };
      const refuse = { label: t('Blockieren'), sign: 'block', danger: true, run: () => askToBlock(peer, name) };
      draw(status, [info.blocked ? allow : refuse]);
    } catch (error) {
      draw((error as Error).message);
    }
  }

  onState((state) => {
    const next = identityOf(state);
    if (next === identity) return;
    identity = next;
    closeNameCard();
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
      const peer = peerOf(message);
      if (accountId || !isPeer(peer)) return html`<b>${name}</b>`;
      const title = inactive
        ? tAny(guestStatus ?? '') || t('Dieser Gast nimmt zurzeit nicht mehr teil. Seine Nachrichten bleiben erhalten.')
        : t('Gastprofil und Kontaktmöglichkeiten');
      const card = nameCard(name, (opened) => fill(opened, peer, name));
      return html`<button type="button" class="who-is" title=${title} aria-haspopup="dialog" @click=${card.pin}
        @pointerenter=${card.rest} @pointerleave=${card.leave}>${name}</button>`;
    },
  };
}
