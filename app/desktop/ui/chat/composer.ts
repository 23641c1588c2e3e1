// The composer says where the next message goes, and keeps what is written until the server has it.
import { html, type TemplateResult } from 'lit-html';
import { TEXT_LENGTH } from '../../../shared/chat-protocol.ts';
import { request } from '../bridge.ts';
import { t, tAny } from '../i18n/runtime.ts';
import { enterToSend } from '../kit/enter-to-send.ts';
import { icon } from '../kit/icon.ts';
import { mark, placed } from '../kit/place.ts';
import { toast } from '../kit/toast.ts';
import type { RoomDrafts } from './room-drafts.ts';
import type { ShownChat } from './scope-texts.ts';

export interface Composer {
  draw(chat: ShownChat, options: { readonly enabled: boolean; readonly first: boolean }): TemplateResult;
  /** Another room is shown: its own words take the field. */
  enter(room: string): void;
  save(): void;
  /** After drawing: an empty field takes its room's draft as soon as that is known. */
  settle(): void;
}

export function createComposer(drafts: RoomDrafts, redraw: () => void): Composer {
  let room = '';
  let text = '';
  let sending = false;
  let wasThere: boolean | undefined;

  const field = () => document.getElementById('message') as HTMLTextAreaElement | null;
  const write = (next: string) => {
    text = next;
    const there = field();
    if (there) there.value = next;
  };

  async function send(event: Event): Promise<void> {
    event.preventDefault();
    if (sending || !text.trim() || !room) return;
    const [sent, to] = [text, room];
    // The button rests now; the next words belong here.
    field()?.focus();
    sending = true;
    redraw();
    try {
      const reply = await request('send-message', { text: sent, room: to });
      if (reply.ok) {
        if (room === to && text === sent) write('');
        drafts.sent(to, sent);
      } else toast(tAny(reply.error ?? ''));
    } catch {
      toast(t('Nachricht konnte nicht gesendet werden. Bitte Verbindung prüfen.'));
    }
    sending = false;
    redraw();
  }

  /** The field is a new one, and while the chat was away, a window of its own may have written on. */
  async function comeBack(): Promise<void> {
    write(text);
    const [known, here] = [text, room];
    const latest = await drafts.latest(here);
    if (room !== here || text !== known || latest === known) return;
    write(latest);
    redraw();
  }

  const typed = ({ target }: Event) => {
    text = (target as HTMLTextAreaElement).value;
    if (room) drafts.type(room, text);
    redraw();
  };

  return {
    draw({ room: shown }, { enabled, first }) {
      const whole = shown.scope === 'site';
      const placeholder = whole
        ? t('Nachricht an den Gesamtchat von {host}', { host: shown.host })
        : t('Nachricht zu dieser Unterseite');
      const name = whole ? t('Nachricht an den Gesamtchat') : t('Nachricht an den Unterseitenchat');
      return html`<form id="composer" class="composer placed ${first ? 'first' : ''}" ${placed(shown.host)}
        @submit=${send}>
        <div class="box">
          ${mark(shown.host, `to here ${whole ? 'whole' : ''}`)}
          <textarea id="message" rows="2" maxlength=${TEXT_LENGTH} placeholder=${placeholder} aria-label=${name}
            ?disabled=${!enabled} @input=${typed} @keydown=${enterToSend}></textarea>
          <button id="send" class="send" title=${t('Nachricht senden')} aria-label=${t('Nachricht senden')}
            ?disabled=${!enabled || sending || !text.trim()}>${icon('send')}</button>
        </div>
        <div class="under">
          <span class="cut">${t('Enter zum Senden · Shift + Enter für eine neue Zeile')}</span>
          <span id="char-count">${text.length} / ${TEXT_LENGTH}</span>
        </div>
      </form>`;
    },
    enter(next) {
      room = next;
      write(drafts.text(next));
    },
    save() {
      // An empty field says nothing about what another window has written for this room.
      if (room && text && field()) drafts.type(room, text);
    },
    settle() {
      const before = wasThere;
      wasThere = field() !== null;
      if (!wasThere) return;
      if (before === false) void comeBack();
      if (!text && drafts.text(room)) {
        write(drafts.text(room));
        redraw();
      }
    },
  };
}
